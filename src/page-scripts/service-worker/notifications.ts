// Notifications of a service worker. The browser has no permission to show them: the service's page does, and tells of
// clicks. What the worker gets in its hands looks like the browser's own.
import {
  type NotificationNews,
  PAGE_NEWS,
  pickOptions,
  WORKER_CHANNEL,
  type WorkerNotification,
} from './notification-news';

type Client = { focus(): Promise<unknown> };
type MessageFromPage = MessageEvent<unknown> & { waitUntil(work: Promise<unknown>): void };
type WorkerScope = EventTarget & {
  registration: ServiceWorkerRegistration;
  NotificationEvent: { prototype: object };
  WindowClient: { prototype: Client };
};

/** So long after a click the browser lets a worker bring its page to the front. */
const MAY_FOCUS_MS = 5_000;
const REMEMBERED = 200;
const DEFAULTS = { body: '', data: null, icon: '', tag: '', silent: null, requireInteraction: false, actions: [] };

export function passNotifications() {
  const worker = globalThis as unknown as WorkerScope;
  const open = new Map<string, Notification>();
  let channel: BroadcastChannel | undefined; // before the worker's own code runs, it would crash the browser's process
  let clickedAt = Number.NEGATIVE_INFINITY;

  function tell(news: NotificationNews) {
    channel ??= new BroadcastChannel(WORKER_CHANNEL);
    channel.postMessage(news);
  }

  function note({ id, title, options }: WorkerNotification): Notification {
    const close = () => {
      if (open.delete(id)) tell({ kind: 'closed', id });
    };
    const notification: Notification = Object.create(Notification.prototype);
    for (const [name, value] of Object.entries({ ...DEFAULTS, ...options, title, close }))
      Object.defineProperty(notification, name, { value, configurable: true });
    open.set(id, notification);
    for (const oldest of open.keys()) {
      if (open.size <= REMEMBERED) break;
      open.delete(oldest);
    }
    return notification;
  }

  function click(notification: Notification, message: MessageFromPage) {
    clickedAt = performance.now();
    const event = Object.setPrototypeOf(new Event('notificationclick'), worker.NotificationEvent.prototype);
    const waitUntil = (work: Promise<unknown>) => message.waitUntil(work); // its own refuses what no browser has sent
    for (const [name, value] of Object.entries({ notification, action: '', reply: null, waitUntil }))
      Object.defineProperty(event, name, { value });
    worker.dispatchEvent(event);
  }

  worker.addEventListener('message', (event) => {
    const message = event as MessageFromPage;
    const news = (message.data as { [PAGE_NEWS]?: NotificationNews } | null)?.[PAGE_NEWS];
    if (!news) return;
    message.stopImmediatePropagation();
    if (news.kind === 'closed') open.delete(news.id);
    else if (news.kind === 'shown') note(news.notification);
    else click(open.get(news.notification.id) ?? note(news.notification), message);
  });

  const replace = (owner: object, name: string, value: (...args: never[]) => unknown) =>
    Object.defineProperty(owner, name, { ...Object.getOwnPropertyDescriptor(owner, name), value });

  function replaceMethods(registrations: object) {
    replace(registrations, 'showNotification', async (title: unknown, options?: NotificationOptions) => {
      const { scope } = worker.registration;
      const notification = { id: crypto.randomUUID(), scope, title: `${title}`, options: pickOptions(options) };
      tell({ kind: 'shown', notification });
      note(notification);
    });
    replace(registrations, 'getNotifications', async ({ tag }: GetNotificationOptions = {}) =>
      [...open.values()].filter((notification) => !tag || notification.tag === tag),
    );
  }
  // The browser makes the registration, and its class, only when the worker's own code is about to run.
  const known = Object.getOwnPropertyDescriptor(worker, 'registration')!;
  let isReplaced = false;
  Object.defineProperty(worker, 'registration', {
    ...known,
    get() {
      const registration = known.get!.call(worker);
      if (registration && !isReplaced) {
        isReplaced = true;
        replaceMethods(Object.getPrototypeOf(registration));
      }
      return registration;
    },
  });
  Object.defineProperty(Notification, 'permission', { get: () => 'granted', configurable: true });

  // The application has come to the front with the service by itself.
  const clients = worker.WindowClient.prototype;
  const { focus } = clients;
  replace(clients, 'focus', async function (this: Client) {
    return performance.now() - clickedAt < MAY_FOCUS_MS ? this : focus.call(this);
  });
}
