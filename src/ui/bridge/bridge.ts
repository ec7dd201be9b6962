// The page's only way to the core: the object that the first script of the main window puts on the page.
export type UiBridge = {
  invoke(channel: string, ...args: unknown[]): Promise<unknown>;
  send(channel: string, ...args: unknown[]): void;
  on(channel: string, listener: (payload: never) => void): () => void;
};

declare global {
  var hv: UiBridge | undefined;
}

export function hasBridge(): boolean {
  return typeof window !== 'undefined' && typeof window.hv === 'object' && window.hv !== null;
}

export function getBridge(): UiBridge {
  return window.hv as UiBridge;
}
