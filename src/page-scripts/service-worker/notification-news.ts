// How a service's page and its service workers talk about notifications that go through a worker's registration: the page
// has them shown and hears the clicks, the worker answers those. Both belong to one site, so neither trusts the other less.

/** On it workers tell the page. A worker cannot name the page that has them shown. */
export const WORKER_CHANNEL = 'hv:notifications';
/** In a message with this member the page tells the worker. */
export const PAGE_NEWS = 'hv:notification';

export type WorkerNotification = {
  id: string;
  /** Of the registration. */
  scope: string;
  title: string;
  options: NotificationOptions & { actions?: ArrayLike<unknown> };
};
export type NotificationNews =
  { kind: 'shown' | 'clicked'; notification: WorkerNotification } | { kind: 'closed'; id: string };

const OPTIONS = [
  ...['actions', 'badge', 'body', 'data', 'dir', 'icon', 'image', 'lang', 'renotify', 'requireInteraction', 'silent'],
  ...['tag', 'timestamp', 'vibrate'],
];

/** Only what the browser reads: sites put functions beside it, which cannot travel. */
export function pickOptions(given: unknown): WorkerNotification['options'] {
  const picked: Record<string, unknown> = { __proto__: null };
  for (let index = 0; index < OPTIONS.length; index++) {
    const name = OPTIONS[index]!;
    const value = (given as Record<string, unknown> | null | undefined)?.[name];
    if (value !== undefined) picked[name] = value;
  }
  return picked;
}
