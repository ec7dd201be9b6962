// The notifications that a page has shown: newer ones take the place of those with the same tag, and clicks find them.
import { GUARD_EVENTS, type PageNotification } from './guard-events';
import { apply, dispatch, getterOf, hearFirstScript, listen, NativeEvent, setTimer, tellFirstScript } from './natives';

type Shown = {
  number: number;
  notification: Notification;
  tag: unknown;
  /** Made through the registration of a service worker. */
  isPersistent: boolean;
  isClosed: boolean;
  replacedBy: Shown | null;
};

const REMEMBERED = 200; // clicks on older ones go nowhere

export function createShownNotifications(secret: string) {
  const textOf = (name: keyof Notification) => getterOf(Notification.prototype, name);
  const [titleOf, bodyOf, iconOf, tagOf] = [textOf('title'), textOf('body'), textOf('icon'), textOf('tag')];
  const isSilent = getterOf(Notification.prototype, 'silent');
  const needsInteraction = getterOf(Notification.prototype, 'requireInteraction');
  const soundsAgain = getterOf(Notification.prototype, 'renotify');
  const { get, set } = WeakMap.prototype;
  const { stopImmediatePropagation } = Event.prototype;
  const shownOf = new WeakMap<object, Shown>();
  const recent: Record<number, Shown> = Object.create(null);
  let lastNumber = 0;

  const find = (notification: unknown) => apply(get, shownOf, [notification]) as Shown | undefined;

  function listOpen(isPersistent: boolean, tag: unknown): Shown[] {
    const found: Shown[] = [];
    for (let number = Math.max(1, lastNumber - REMEMBERED); number <= lastNumber; number++) {
      const shown = recent[number];
      if (!shown || shown.isClosed || shown.isPersistent !== isPersistent) continue;
      if (!tag || shown.tag === tag) found[found.length] = shown;
    }
    return found;
  }

  function close(shown: Shown) {
    if (shown.isClosed) return;
    shown.isClosed = true;
    tellFirstScript(secret + GUARD_EVENTS.notificationClosed, shown.number);
    setTimer(() => dispatch(shown.notification, new NativeEvent('close')), 0);
  }

  /** Answers whether there was one. */
  function replaceOlder(shown: Shown): boolean {
    const older = shown.tag ? listOpen(shown.isPersistent, shown.tag) : [];
    for (let index = 0; index < older.length; index++) {
      older[index]!.replacedBy = shown;
      close(older[index]!);
    }
    return older.length > 0;
  }

  hearFirstScript(secret + GUARD_EVENTS.clickNotification, (number) => {
    let shown = recent[number as number];
    while (shown?.replacedBy) shown = shown.replacedBy;
    const options: object = { __proto__: null, cancelable: true };
    if (shown && !shown.isClosed) dispatch(shown.notification, new NativeEvent('click', options));
  });

  return {
    show(notification: Notification, isPersistent: boolean, actions: unknown) {
      const tag = tagOf(notification);
      const shown: Shown = { number: 0, notification, tag, isPersistent, isClosed: false, replacedBy: null };
      const isReplacing = replaceOlder(shown);
      const number = ++lastNumber;
      shown.number = number;
      recent[number] = shown;
      delete recent[number - REMEMBERED];
      apply(set, shownOf, [notification, shown]);
      // The browser tells the page that it did not show the notification.
      listen(notification, 'error', (event) => apply(stopImmediatePropagation, event, []));
      tellFirstScript(secret + GUARD_EVENTS.notificationShown, {
        number,
        title: titleOf(notification),
        body: bodyOf(notification),
        icon: iconOf(notification),
        tag,
        silent: isSilent(notification) === true || (isReplacing && !soundsAgain(notification)),
        requireInteraction: needsInteraction(notification),
        actions,
      } satisfies Record<keyof PageNotification, unknown>);
      setTimer(() => {
        if (!shown.isClosed) dispatch(notification, new NativeEvent('show'));
      }, 0);
    },
    /** Answers whether it is one of ours. */
    close(notification: unknown): boolean {
      const shown = find(notification);
      if (shown) close(shown);
      return shown !== undefined;
    },
    listPersistent(tag: unknown): Notification[] {
      const found: unknown[] = listOpen(true, tag);
      for (let index = 0; index < found.length; index++) found[index] = (found[index] as Shown).notification;
      return found as Notification[];
    },
  };
}
