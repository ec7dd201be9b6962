// What the core accepts from the first scripts of service pages. Sites can forge these messages, so every bound counts.
import * as v from 'valibot';
import { wholeNumber } from '../base/schema-rules';
import {
  LIVE_VIEW_DIALOG_KINDS,
  LIVE_VIEW_DIALOG_TEXT_MAX,
  MEDIA_COUNT_MAX,
  SERVICE_NOTIFICATION_LIMITS as NOTIFICATION,
  SERVICE_DIALOG_KINDS,
  SERVICE_DIALOG_MESSAGE_MAX,
  SERVICE_DIALOG_SHOW_KINDS,
} from './page-messages';
import { MAX_UNREAD } from './title-unread';

const text = (maxChars: number) => v.pipe(v.string(), v.maxLength(maxChars));

export const UnreadCountSchema = wholeNumber(0, MAX_UNREAD);
export const UnreadUnitSchema = v.picklist(['chats', 'messages']);
export const LoggedInSchema = v.nullable(v.boolean());

export const NotificationIdSchema = v.pipe(text(NOTIFICATION.id), v.minLength(1));
/** Other fields are dropped: later scripts may send more. */
export const ServiceNotificationSchema = v.object({
  id: NotificationIdSchema,
  title: text(NOTIFICATION.title),
  body: text(NOTIFICATION.body),
  icon: v.optional(text(NOTIFICATION.icon)),
  /** A newer notification replaces one of the same tag. */
  tag: v.optional(text(NOTIFICATION.tag)),
  silent: v.optional(v.boolean()),
  requireInteraction: v.optional(v.boolean()),
  /** How many buttons it has. */
  actions: v.optional(wholeNumber(0, NOTIFICATION.actions)),
});
export type ServiceNotificationMessage = v.InferOutput<typeof ServiceNotificationSchema>;

const mediaCount = wholeNumber(0, MEDIA_COUNT_MAX);

export const ServiceMediaSchema = v.variant('k', [
  /** Live microphone and camera tracks. */
  v.strictObject({ k: v.literal('tracks'), mic: mediaCount, cam: mediaCount }),
  /** Peer connections that are up, and those of them that send. */
  v.strictObject({ k: v.literal('pc'), connected: mediaCount, sending: mediaCount }),
]);
export type ServiceMediaMessage = v.InferOutput<typeof ServiceMediaSchema>;

export const PageDialogKindSchema = v.picklist(SERVICE_DIALOG_KINDS);
export const SvcLiveViewDialogSchema = v.strictObject({
  kind: v.picklist(LIVE_VIEW_DIALOG_KINDS),
  text: text(LIVE_VIEW_DIALOG_TEXT_MAX),
});
export const DialogShowSchema = v.strictTuple([
  v.picklist(SERVICE_DIALOG_SHOW_KINDS),
  text(SERVICE_DIALOG_MESSAGE_MAX),
]);
