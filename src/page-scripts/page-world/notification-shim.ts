// Notifications of the page. The browser has no permission to show them, so its own objects serve the page for
// everything but that: the page sees a permission, and the core shows what the page wants to show. What goes through the
// registration of a service worker, from the page or from the worker itself, is shown here, too; the worker answers clicks.
import {
  type NotificationNews,
  PAGE_NEWS,
  pickOptions,
  WORKER_CHANNEL,
  type WorkerNotification,
} from '../service-worker/notification-news';
import {
  apply,
  defineProperty,
  disguise,
  getOwnPropertyDescriptor,
  getterOf,
  listen,
  replaceGetter,
  replaceMethod,
  setTimer,
  toText,
} from './natives';
import { createShownNotifications } from './shown-notifications';
import type { Guard } from './start-guards';

/**
 * In a frame: the browser gives it the same permission as a page of its own site, whose objects it could use anyway. So
 * it has them from the start, and what it shows is shown as the page's.
 */
export function shareNotifications() {
  const { top } = window as unknown as { top: typeof globalThis };
  if (top === window) return;
  const share = (from: object, to: object, names: readonly string[]) => {
    for (const name of names) {
      const shared = getOwnPropertyDescriptor(from, name);
      if (shared) defineProperty(to, name, shared);
    }
  };
  try {
    share(top, window, ['Notification']);
    share(top.Function.prototype, Function.prototype, ['toString']);
    share(top.Permissions.prototype, Permissions.prototype, ['query']);
    const methods = ['showNotification', 'getNotifications'];
    share(top.ServiceWorkerRegistration.prototype, ServiceWorkerRegistration.prototype, methods);
  } catch {
    // The page is of another site, or has no such objects.
  }
}

export const installNotificationShim: Guard = (secret) => {
  const Native = Notification;
  const { construct } = Reflect;
  const shown = createShownNotifications(secret);

  const Replacement = disguise(Native, {
    construct(target, args, newTarget) {
      const notification: Notification = construct(target, args, newTarget);
      shown.show(notification, false, 0);
      return notification;
    },
  });
  defineProperty(window, 'Notification', { ...getOwnPropertyDescriptor(window, 'Notification'), value: Replacement });
  defineProperty(Native.prototype, 'constructor', { value: Replacement });
  replaceGetter(Native, 'permission', () => 'granted');
  replaceMethod(Native, 'requestPermission', async (_native, _receiver, args) => {
    const callback = args[0];
    if (typeof callback === 'function') setTimer(() => callback('granted'), 0);
    return 'granted';
  });
  replaceMethod(Native.prototype, 'close', (native, receiver, args) => {
    if (!shown.close(receiver)) apply(native, receiver, args);
  });

  if ('ServiceWorkerRegistration' in window) {
    const registrations = ServiceWorkerRegistration.prototype;
    const [scopeOf, activeOf] = [getterOf(registrations, 'scope'), getterOf(registrations, 'active')];
    const newsOf = getterOf(MessageEvent.prototype, 'data');
    const { postMessage } = ServiceWorker.prototype;
    const { getRegistration } = ServiceWorkerContainer.prototype;
    const containerOf = getterOf(Navigator.prototype, 'serviceWorker');
    const newId = crypto.randomUUID.bind(crypto);
    const ids = new WeakMap<object, string>();
    const { get, set } = WeakMap.prototype;

    const tellWorker = async (scope: string, news: NotificationNews) => {
      try {
        const container = containerOf(navigator) as ServiceWorkerContainer;
        const registration = await apply(getRegistration, container, [scope]);
        const worker = registration && activeOf(registration);
        if (worker) apply(postMessage, worker as ServiceWorker, [{ [PAGE_NEWS]: news }]);
      } catch {
        // There is no worker any more, or what the page wrote on a button cannot travel.
      }
    };
    const show = (wanted: WorkerNotification) => {
      const { id, scope, title, options } = wanted;
      // The constructor takes no buttons: only a service worker could answer them.
      const accepted: object = { __proto__: null, ...options, actions: undefined };
      const notification = new Native(title, accepted);
      apply(set, ids, [notification, id]);
      listen(notification, 'click', () => void tellWorker(scope, { kind: 'clicked', notification: wanted }));
      listen(notification, 'close', () => void tellWorker(scope, { kind: 'closed', id }));
      shown.show(notification, true, options.actions?.length);
    };
    const close = (id: string) => {
      const open = shown.listPersistent('');
      for (let index = 0; index < open.length; index++)
        if (apply(get, ids, [open[index]!]) === id) shown.close(open[index]);
    };
    listen(new BroadcastChannel(WORKER_CHANNEL), 'message', (event) => {
      const news = newsOf(event) as NotificationNews;
      try {
        if (news.kind === 'shown') show(news.notification);
        else if (news.kind === 'closed') close(news.id);
      } catch {
        // The browser would not have taken it either.
      }
    });
    replaceMethod(registrations, 'showNotification', async (_native, receiver, args) => {
      const scope = scopeOf(receiver) as string;
      const notification = { id: newId(), scope, title: toText(args[0]), options: pickOptions(args[1]) };
      show(notification);
      tellWorker(scope, { kind: 'shown', notification });
    });
    replaceMethod(registrations, 'getNotifications', async (_native, _receiver, args) =>
      shown.listPersistent((args[0] as GetNotificationOptions | undefined)?.tag),
    );
  }

  if ('Permissions' in window) {
    const nameOf = getterOf(PermissionStatus.prototype, 'name');
    replaceMethod(Permissions.prototype, 'query', async (native, receiver, args) => {
      const status = (await apply(native, receiver, args)) as PermissionStatus;
      if (nameOf(status) === 'notifications') defineProperty(status, 'state', { value: 'granted', configurable: true });
      return status;
    });
  }
};
