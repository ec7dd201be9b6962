// How the first script of a page and the guards in the page's own world talk. They share the document but no objects:
// only events on `performance`, whose names nobody else can know.

import type { MediaDeviceKind } from '../../shared/services/page-messages';

/**
 * The guards fire this one when they start, before any of the page's code runs. Its detail is the document's secret,
 * with which the names of all other events begin.
 */
export const GUARDS_STARTED = 'hv:guards';

export const GUARD_EVENTS = {
  /** The guards ask, and the first script cancels the event for yes. The detail is the dialog's kind, if it has one. */
  mayOpenDialog: 'may-open-dialog',
  /** As above; yes means that the person has chosen OK. The detail is the kind and the text. */
  showDialog: 'show-dialog',
  mayUsePasskey: 'may-use-passkey',
  mayEnterFullscreen: 'may-enter-fullscreen',
  /** The detail is a `PageNotification`. */
  notificationShown: 'notification-shown',
  /** The detail is the notification's number, as in the next one. */
  notificationClosed: 'notification-closed',
  /** To the guards. */
  clickNotification: 'click-notification',
  /** To the guards: a `PageVisibility`. */
  setVisibility: 'set-visibility',
  /** The detail is a `ServiceMediaMessage`. */
  mediaReported: 'media-reported',
  /** The page is about to capture. */
  devicesWanted: 'devices-wanted',
  /** To the guards: `DeviceIds`. */
  devicesFound: 'devices-found',
} as const;

/** The devices that the person has chosen and that are there now, as the browser names them for this page. */
export type DeviceIds = Readonly<Record<MediaDeviceKind, string | null>>;

/** What a page shows, in its own words: nothing of it is checked or cut yet. */
export type PageNotification = {
  /** Counts from 1 in each document. */
  number: number;
  title: string;
  body: string;
  /** An address, or empty. */
  icon: string;
  tag: string;
  silent: boolean;
  requireInteraction: boolean;
  /** How many buttons it has. */
  actions: number;
};
