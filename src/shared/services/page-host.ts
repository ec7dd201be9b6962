// What a page's first script finds as `pageHost`: its only way to the core. Declare it where you use it:
//
//   declare const pageHost: PageHost;
//
// dist/page-scripts/NAME.js runs for pages whose settings say `firstScript: NAME`, in the top frame of each document,
// before the page's own code. For 'service-page' and 'popup-page' it runs in a world of its own, which the page cannot
// see; for the application's own pages ('main-window', 'encoder', 'picker') in the page's world, where `pageHost` is
// hidden from everything but the script itself.
//
// Code for the page's own world is a second script, NAME-guards (src/page-scripts/NAME-guards/main.ts). It runs in all
// frames, right after the first script, has no `pageHost`, and meets the first script through events.
export type PageHost = {
  send(name: string, args: readonly unknown[]): void;
  /** Fails with the text of the core's error. */
  request(name: string, args: readonly unknown[]): Promise<unknown>;
  /** The whole page stands still until the core has answered; null when it did not. */
  ask(name: string, args: readonly unknown[]): unknown;
  /** Messages arrive in the order in which the core sent them. The answer ends the subscription. */
  onMessage(name: string, listener: (payload: unknown) => void): () => void;
};
