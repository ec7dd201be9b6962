// What the first scripts of service pages and their popups say to the core, and the core to them. Page scripts load
// this file before every site, so the schema library stays out; the core's schemas are in page-message-schemas.ts.
//
// Names are the same on both sides. Only the top frame of a page speaks, through `PageHost` (page-host.ts).
import type { UnreadStrategy, UnreadUnit } from './catalog';
import type { ServiceMediaMessage, ServiceNotificationMessage } from './page-message-schemas';

/** Sent by the page, without an answer. */
export type PageNotices = {
  'svc:unread': [count: number, unit?: UnreadUnit];
  'svc:loggedIn': [isLoggedIn: boolean | null];
  'svc:notification': [notification: ServiceNotificationMessage];
  'svc:notification-close': [notificationId: string];
  'svc:media': [message: ServiceMediaMessage];
  /** While a remote viewer controls the service: a dialog that the page wanted to open. */
  'svc:liveViewDialog': [dialog: LiveViewDialog];
};

/** Requests with an answer. Refused, with a text, for a page that belongs to no service. */
export type PageRequests = {
  'svc:hello': { ask: []; answer: ServiceHello };
};

/** The page stands still until the core has answered. Everything in doubt is answered with no. */
export type PageQuestions = {
  /** The session storage that the page's origin held before its service slept; each origin gets it once. */
  'svc:session-restore': { ask: [origin: string]; answer: ReadonlyArray<readonly [key: string, value: string]> | null };
  /** Null: the page sees what the browser itself tells it. */
  'svc:page-visibility': { ask: []; answer: ToldVisibility | null };
  'svc:webauthn-allowed': { ask: []; answer: boolean };
  /** At most `FULLSCREEN_QUESTIONS_PER_SECOND` are considered. */
  'svc:fullscreen-allowed': { ask: []; answer: boolean };
  /** Without a kind for printing. May take `DIALOG_REFOCUS_WAIT_MS`. */
  'svc:dialog-allowed': { ask: [kind?: PageDialogKind]; answer: boolean };
  /** Shows the dialog and waits for the person; true only for OK. */
  'svc:dialog-show': { ask: [kind: ShownDialogKind, message: string]; answer: boolean };
};

/** Sent by the core. */
export type CoreNotices = {
  'svc:page-visibility': ToldVisibility;
  'svc:notification-click': { readonly id: string };
};

/** What a service page asks for when its script starts. */
export type ServiceHello = {
  readonly instanceId: string;
  readonly serviceType: string;
  readonly unread: UnreadStrategy;
  /** The name of the page's sign-in detector. */
  readonly loginDetector: string | null;
  readonly media: MediaHello;
};
export type MediaHello = {
  /** The page reports what it does with cameras, microphones and calls. */
  readonly shim: boolean;
  /** The labels of the devices that the user chose. */
  readonly devices: Readonly<Record<MediaDeviceKind, string | null>>;
};
export const MEDIA_DEVICE_KINDS = ['audioInput', 'videoInput', 'audioOutput'] as const;
export type MediaDeviceKind = (typeof MEDIA_DEVICE_KINDS)[number];

/** What a page is told about itself: what a browser tab in the same place would know. */
export type PageVisibility = { readonly visible: boolean; readonly focused: boolean };
/** Without `focused`, the page learns of its focus from the browser. */
export type ToldVisibility = { readonly visible: boolean; readonly focused?: boolean };

export const SERVICE_DIALOG_KINDS = ['alert', 'confirm', 'prompt'] as const;
export type PageDialogKind = (typeof SERVICE_DIALOG_KINDS)[number];
/** The kinds that the core draws. */
export const SERVICE_DIALOG_SHOW_KINDS = ['alert', 'confirm'] as const;
export type ShownDialogKind = (typeof SERVICE_DIALOG_SHOW_KINDS)[number];
export const SERVICE_DIALOG_MESSAGE_MAX = 2_048;
/** A dialog of a page that is on screen, but in a window without the focus, waits so long for the focus. */
export const DIALOG_REFOCUS_WAIT_MS = 300;
export const FULLSCREEN_QUESTIONS_PER_SECOND = 20;

/** The event in the page's own world that reports a dialog of a remotely controlled page; its detail is JSON. */
export const LIVE_VIEW_DIALOG_EVENT = 'hv:liveview-dialog';
export const LIVE_VIEW_DIALOG_TEXT_MAX = 200;
export const LIVE_VIEW_DIALOG_KINDS = [...SERVICE_DIALOG_KINDS, 'print'] as const;
export type LiveViewDialog = { readonly kind: (typeof LIVE_VIEW_DIALOG_KINDS)[number]; readonly text: string };

/** Lengths in UTF-16 code units; `actions` is the number of a notification's buttons. */
export const SERVICE_NOTIFICATION_LIMITS = {
  id: 128,
  title: 16_384,
  body: 65_536,
  icon: 65_536,
  tag: 256,
  actions: 10,
} as const;

/** The most camera or microphone tracks, and the most connections, that a page reports. */
export const MEDIA_COUNT_MAX = 64;
