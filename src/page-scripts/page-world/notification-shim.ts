// Notifications of the page. The browser has no permission to show them, so its own objects serve the page for
// everything but that: the page sees a permission, and the core shows what the page wants to show.
import {
  apply,
  defineProperty,
  disguise,
  getOwnPropertyDescriptor,
  getterOf,
  replaceGetter,
  replaceMethod,
  setTimer,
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
    replaceMethod(registrations, 'showNotification', async (_native, _receiver, args) => {
      const options = args[1] as { actions?: ArrayLike<unknown> } | undefined;
      const buttons = options?.actions?.length;
      // The constructor takes no buttons: only a service worker could answer them.
      const accepted: object = { __proto__: null, ...options, actions: undefined };
      shown.show(new Native(args[0] as string, accepted), true, buttons);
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
