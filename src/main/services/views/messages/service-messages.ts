// Receives what the first scripts of service pages say. Sites can forge every message, so each is checked for its
// sender, its size and its rate before anything acts on it, and every question in doubt is answered with no.
import * as v from 'valibot';
import type { App, Page, PageMessage } from '../../../../host/api';
import { attempt } from '../../../../shared/base/attempt';
import { createEndings } from '../../../../shared/base/endings';
import { errName } from '../../../../shared/base/error-name';
import type { UnreadStrategy } from '../../../../shared/services/catalog';
import {
  DialogShowSchema,
  LoggedInSchema,
  NotificationIdSchema,
  PageDialogKindSchema,
  type ServiceMediaMessage,
  ServiceMediaSchema,
  type ServiceNotificationMessage,
  ServiceNotificationSchema,
  SvcLiveViewDialogSchema,
  UnreadCountSchema,
  UnreadUnitSchema,
} from '../../../../shared/services/page-message-schemas';
import {
  DIALOG_REFOCUS_WAIT_MS,
  FULLSCREEN_QUESTIONS_PER_SECOND,
  type ServiceHello,
  type ShownDialogKind,
  type ToldVisibility,
} from '../../../../shared/services/page-messages';
import { SCREEN_SHARE_LIMITS } from '../../../../shared/sharing/call-contract';
import { createQuietLog } from '../../../base/limits/quiet-log';
import { createTokenBucket, type TokenBucket } from '../../../base/limits/token-bucket';
import type { Logger } from '../../../base/logging/log';
import type { Timers } from '../../../base/timing/timers';
import type { ServiceRuntime } from '../../registry/runtime';
import { nextUnreadUnit } from '../../registry/unread-unit';

type SessionEntries = ReadonlyArray<readonly [key: string, value: string]>;
export type MessageSender = { id: string; kind: 'view' | 'popup' };

/** What the view manager knows and does for its pages. */
export type MessageViews = {
  serviceForSender(page: Page): MessageSender | null;
  isOnServiceHost(id: string, address: string): boolean;
  unreadStrategy(id: string): UnreadStrategy | null;
  serviceHello(id: string): ServiceHello | null;
  /** The service is in use now. */
  touch(id: string, why: 'unread'): void;
  isFocusedOn(id: string): boolean;
  isPopupFocused(page: Page): boolean;
  senderOnScreen(page: Page): boolean;
  webauthnAllowed(page: Page): boolean;
  pageVisibilityFor(page: Page): ToldVisibility | null;
  htmlFullscreenAllowed(page: Page, requestingUrl: string): boolean;
  showPageDialog(message: PageMessage, kind: ShownDialogKind, text: string): Promise<boolean>;
  readonly pageSessions: { takeSessionRestore(page: Page, origin: string): SessionEntries | null };
};

export type ServiceMessagesDeps = {
  app: Pick<App, 'onPageCreated'>;
  log: Logger;
  timers: Timers;
  now: () => number;
  views: MessageViews;
  runtime: Pick<ServiceRuntime, 'get' | 'patch'>;
  notifications: {
    fromService(id: string, notification: ServiceNotificationMessage): void;
    closeFromService(id: string, notificationId: string): void;
  };
  /** Null until call detection has started. */
  calls: () => {
    handleServiceMedia(id: string, page: Page, message: ServiceMediaMessage): void;
    observeNotification(id: string, notification: ServiceNotificationMessage): void;
    observeNotificationClose(id: string, notificationId: string): void;
  } | null;
  /** A page under remote control wanted to open a dialog. */
  onRemoteDialog?: (id: string, text: string) => void;
  mediaUsage?: { report(id: string, page: Page, use: { mic: number; cam: number }): void };
  sessionEvent?: (event: { kind: 'logged_in' | 'logged_out'; svc: string }) => void;
};

/** Messages that count only while the service's own page is in its view. */
type HostBound = 'svc:unread' | 'svc:loggedIn' | 'svc:notification' | 'svc:notification-close';

export function createServiceMessages(deps: ServiceMessagesDeps) {
  const { log, timers, now, views, runtime, notifications, calls, mediaUsage } = deps;
  const quietLog = createQuietLog(log, now);
  const mediaBuckets = new WeakMap<Page, TokenBucket>();
  const fullscreenQuestions = new WeakMap<Page, { second: number; count: number }>();
  /** Pages that wait for an answer; ending the router must not leave them standing still. */
  const waiting = new Set<() => void>();
  const ends = new Set<() => void>();

  const senderOf = ({ page, isTopFrame }: PageMessage) => (isTopFrame ? views.serviceForSender(page) : null);

  const passOn = (what: string, id: string, run: () => void) =>
    attempt(run, (err) => quietLog.warn(`${what}:${id}`, `${what} gagal ditangani`, { id, err }));

  function checked<Schema extends v.GenericSchema>(schema: Schema, value: unknown, id: string, name: string) {
    const result = v.safeParse(schema, value);
    if (result.success) return { value: result.output };
    quietLog.warn(`invalid:${name}:${id}`, `${name} tidak valid diabaikan`, { id });
    return null;
  }

  const hostBound: Record<HostBound, (id: string, args: readonly unknown[]) => void> = {
    'svc:unread'(id, [rawCount, rawUnit]) {
      const count = checked(UnreadCountSchema, rawCount, id, 'svc:unread');
      if (!count || views.unreadStrategy(id)?.kind === 'title') return; // the core reads titles itself
      const unit = rawUnit === undefined ? null : checked(UnreadUnitSchema, rawUnit, id, 'satuan svc:unread');
      const state = runtime.get(id);
      const unreadUnit = nextUnreadUnit(state?.unreadUnit, unit?.value ?? null);
      runtime.patch(id, { unread: count.value, unreadUnit });
      if (state?.unread !== count.value) views.touch(id, 'unread');
    },
    'svc:loggedIn'(id, [raw]) {
      const state = checked(LoggedInSchema, raw, id, 'svc:loggedIn');
      if (!state) return;
      const before = runtime.get(id)?.loggedIn;
      runtime.patch(id, { loggedIn: state.value });
      if (before === true && state.value === false) deps.sessionEvent?.({ kind: 'logged_out', svc: id });
      if (before === false && state.value === true) deps.sessionEvent?.({ kind: 'logged_in', svc: id });
    },
    'svc:notification'(id, [raw]) {
      const notification = checked(ServiceNotificationSchema, raw, id, 'svc:notification');
      if (!notification) return;
      passOn('deteksi panggilan dari notifikasi', id, () => calls()?.observeNotification(id, notification.value));
      notifications.fromService(id, notification.value);
    },
    'svc:notification-close'(id, [raw]) {
      const closed = checked(NotificationIdSchema, raw, id, 'svc:notification-close');
      if (!closed) return;
      passOn('deteksi panggilan dari tutup notifikasi', id, () => calls()?.observeNotificationClose(id, closed.value));
      notifications.closeFromService(id, closed.value);
    },
  };

  /** Answers who sent a message that only the service's own page may send. */
  function ownPageOf(message: PageMessage, name: string, mayBePopup: boolean): string | null {
    const sender = senderOf(message);
    if (!sender || (sender.kind === 'popup' && !mayBePopup)) {
      quietLog.warn(`${name}:unknown`, `${name} dari pengirim tak dikenal ditolak`);
      return null;
    }
    if (views.isOnServiceHost(sender.id, message.url)) return sender.id;
    quietLog.warn(`${name}:offhost:${sender.id}`, `${name} dari halaman di luar host layanan ditolak`, {
      id: sender.id,
    });
    return null;
  }

  function receive(name: HostBound, message: PageMessage) {
    const id = ownPageOf(message, name, false);
    if (id === null) return;
    try {
      hostBound[name](id, message.arguments);
    } catch (error) {
      log.error(`handler ${name} gagal`, { id, err: error });
    }
  }

  function mayReportMedia(id: string, page: Page): boolean {
    const bucket = mediaBuckets.get(page) ?? createTokenBucket(SCREEN_SHARE_LIMITS.svcMediaPerSecond);
    mediaBuckets.set(page, bucket);
    if (!bucket.take(now())) {
      quietLog.warn(`media:rate:${id}`, 'svc:media melebihi batas laju; dibuang', { id });
      return false;
    }
    if (views.serviceHello(id)?.media.shim === true) return true;
    quietLog.warn(`media:catalog:${id}`, 'svc:media dari layanan tanpa izin media diabaikan', { id });
    return false;
  }

  function dispatchMedia(id: string, page: Page, message: ServiceMediaMessage) {
    if (message.k === 'tracks') mediaUsage?.report(id, page, { mic: message.mic, cam: message.cam });
    calls()?.handleServiceMedia(id, page, message);
  }

  function receiveMedia(message: PageMessage) {
    const id = ownPageOf(message, 'svc:media', true);
    if (id === null || !mayReportMedia(id, message.page)) return;
    const media = checked(ServiceMediaSchema, message.arguments[0], id, 'svc:media');
    if (media) passOn(`svc:media ${media.value.k}`, id, () => dispatchMedia(id, message.page, media.value));
  }

  function receiveRemoteDialog(message: PageMessage) {
    const sender = senderOf(message);
    const [dialog] = message.arguments;
    if (sender?.kind !== 'view' || !v.is(SvcLiveViewDialogSchema, dialog)) return;
    passOn('svc:liveViewDialog', sender.id, () => deps.onRemoteDialog?.(sender.id, dialog.text));
  }

  function hello(message: PageMessage): ServiceHello {
    const sender = senderOf(message);
    if (!sender) {
      quietLog.warn('hello:unknown', 'svc:hello dari pengirim tak dikenal ditolak');
      throw new Error('pengirim tidak dikenal');
    }
    const answer = views.serviceHello(sender.id);
    if (!answer) throw new Error('layanan tidak dikenal');
    return answer;
  }

  function mayEnterFullscreen({ page, url }: PageMessage): boolean {
    const second = Math.floor(now() / 1_000);
    const asked = fullscreenQuestions.get(page);
    const count = asked?.second === second ? asked.count + 1 : 1;
    fullscreenQuestions.set(page, { second, count });
    const isAllowed = count <= FULLSCREEN_QUESTIONS_PER_SECOND && views.htmlFullscreenAllowed(page, url);
    if (!isAllowed) quietLog.warn(`fullscreen:${page.id}`, 'layar penuh halaman ditolak', { page: page.id });
    return isAllowed;
  }

  const isLookedAt = (page: Page, { id, kind }: MessageSender) =>
    kind === 'view' ? views.isFocusedOn(id) : views.isPopupFocused(page);

  /** Resolves with false when the router ends first. */
  function untilEnd<T>(work: (finish: (answer: T | false) => void) => void): Promise<T | false> {
    return new Promise((resolve) => {
      const cancel = () => finish(false);
      const finish = (answer: T | false) => {
        waiting.delete(cancel);
        resolve(answer);
      };
      waiting.add(cancel);
      work(finish);
    });
  }

  /** A click on the page itself may still be on its way to give its window the focus. */
  async function mayOpenDialog(message: PageMessage): Promise<boolean> {
    const { page, arguments: args } = message;
    const sender = senderOf(message);
    if (!sender || (args[0] !== undefined && !v.is(PageDialogKindSchema, args[0]))) return false;
    if (isLookedAt(page, sender)) return true;
    const isSeenLater =
      views.senderOnScreen(page) &&
      (await untilEnd<boolean>((finish) => {
        timers.after(DIALOG_REFOCUS_WAIT_MS, () => finish(isStillLookedAt()));
      }));
    if (!isSeenLater) {
      const details = { id: sender.id, owner: sender.kind, kind: args[0] };
      quietLog.warn(`dialog:${sender.id}`, 'dialog halaman ditahan: pengirim tidak sedang dilihat pengguna', details);
    }
    return isSeenLater;

    function isStillLookedAt() {
      const later = senderOf(message);
      return later !== null && isLookedAt(page, later);
    }
  }

  async function showDialog(message: PageMessage): Promise<boolean> {
    const sender = senderOf(message);
    if (!sender) {
      quietLog.warn('dialog-show:unknown', 'svc:dialog-show dari pengirim tak dikenal ditolak');
      return false;
    }
    const dialog = checked(DialogShowSchema, message.arguments, sender.id, 'svc:dialog-show');
    if (!dialog || !isLookedAt(message.page, sender)) return false;
    const [kind, text] = dialog.value;
    const answer = await untilEnd<boolean>((finish) => {
      views.showPageDialog(message, kind, text).then(finish, (error) => {
        log.error('svc:dialog-show gagal', { id: sender.id, err: error });
        finish(false);
      });
    });
    return answer === true;
  }

  function takeSession({ page, origin, arguments: [asked] }: PageMessage): SessionEntries | null {
    return typeof asked === 'string' && asked === origin ? views.pageSessions.takeSessionRestore(page, asked) : null;
  }

  /** Questions of the top frame alone; any failure answers `no`. */
  const questions: Record<string, { no: false | null; ask: (message: PageMessage) => unknown }> = {
    'svc:webauthn-allowed': { no: false, ask: ({ page }) => views.webauthnAllowed(page) },
    'svc:page-visibility': { no: null, ask: ({ page }) => views.pageVisibilityFor(page) },
    'svc:fullscreen-allowed': { no: false, ask: mayEnterFullscreen },
    'svc:dialog-allowed': { no: false, ask: mayOpenDialog },
    'svc:dialog-show': { no: false, ask: showDialog },
    'svc:session-restore': { no: null, ask: takeSession },
  };

  /** Listens to a service's page or popup for as long as it lives. */
  function follow(page: Page) {
    const own = createEndings([
      ...(Object.keys(hostBound) as HostBound[]).map((name) =>
        page.onMessage(name, (message) => receive(name, message)),
      ),
      page.onMessage('svc:media', receiveMedia),
      page.onMessage('svc:liveViewDialog', receiveRemoteDialog),
      page.handleRequest('svc:hello', hello),
      ...Object.entries(questions).map(([name, { no, ask }]) =>
        page.handleQuestion(name, async (message) => {
          if (!message.isTopFrame) return no;
          try {
            return await ask(message);
          } catch (error) {
            log.error(`${name} gagal`, { errName: errName(error) }); // its text could hold what the page stored
            return no;
          }
        }),
      ),
    ]);
    const end = () => {
      ends.delete(end);
      own.endAll();
    };
    ends.add(end);
    page.onDestroyed(end);
  }

  return Object.freeze({
    /** Before the first service opens. */
    start() {
      const end = deps.app.onPageCreated((page) => {
        const { firstScript } = page.settings;
        if (firstScript === 'service-page' || firstScript === 'popup-page') follow(page);
      });
      ends.add(end);
    },
    stop() {
      for (const end of [...ends]) end();
      ends.clear();
      for (const cancel of [...waiting]) cancel();
    },
  });
}
