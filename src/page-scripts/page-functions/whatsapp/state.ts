// The page as a whole: who is signed in, what is open, and what lies on top of it.
import type { ChatIdentity, LoginState } from '../../../shared/assistant/page-operations';
import type { WhatsAppPageState } from '../../../shared/assistant/whatsapp-operations';
import type { WhatsAppSelectors } from '../../../shared/assistant/whatsapp-selectors';
import { all, closest, every, isVisible, one, oneAt, oneVisible } from '../common/find';
import { click } from '../common/input';
import { isExpectedChat } from '../common/open-chat';
import { norm, textOf } from '../common/text';
import { chatKey, chatKind, chatPane, chatTitle, messageIds, openChatOf } from './open-chat';

const BUTTONS = 'button, [role="button"]';
/** What stands here was written by other people. */
const MESSAGES_AND_ROWS = '[data-testid="msg-container"], .message-in, .message-out, [role="listitem"], [role="row"]';
const NOTICE_CHARS = 4_000;

export function readLogin(sel: WhatsAppSelectors): LoginState {
  if (one(sel.app)) return 'logged_in';
  return one(sel.qr) ? 'logged_out' : 'loading';
}

export function readState(sel: WhatsAppSelectors, expectChat: ChatIdentity | undefined): WhatsAppPageState {
  const hasMain = one(sel.main) !== null;
  const title = chatTitle(sel);
  const composer = oneAt(sel.composer);
  return {
    login: readLogin(sel),
    ...readDialog(sel),
    chatOpen: title !== null,
    chatTitle: title,
    chatKey: chatKey(sel),
    chatAnchor: messageIds(sel).at(-1) ?? null,
    chatPane: chatPane(sel),
    chatKind: chatKind(sel),
    isExpected: isExpectedChat(openChatOf(sel), expectChat),
    composer: hasMain && composer.element !== null,
    footerBlocked: hasMain && composer.element === null && one(sel.footer) !== null,
    restricted: restrictedNow(sel),
    idx: {
      app: oneAt(sel.app).index,
      ...(hasMain && { chatTitle: oneAt(sel.chatTitle).index, composer: composer.index }),
    },
  };
}

const holdsAny = (text: string, phrases: readonly string[]) => phrases.some((phrase) => text.includes(phrase));

function readDialog(sel: WhatsAppSelectors): Pick<WhatsAppPageState, 'dialog' | 'dialogButtons' | 'dialogBusy'> {
  const dialog = oneVisible(sel.dialog);
  if (!dialog) return { dialog: 'none', dialogButtons: 0, dialogBusy: false };
  const text = norm(textOf(dialog)).toLowerCase();
  const known = holdsAny(text, sel.conflictText) ? 'conflict' : 'other';
  return {
    dialog: holdsAny(text, sel.invalidNumberText) ? 'invalid_number' : known,
    dialogButtons: all(BUTTONS, dialog).length,
    dialogBusy: one(sel.loading, dialog) !== null || holdsAny(text, sel.busyText),
  };
}

export function dismissDialog(sel: WhatsAppSelectors) {
  const dialog = one(sel.dialog);
  const button = dialog && all(BUTTONS, dialog)[0];
  if (button) click(button);
  return { ok: Boolean(button) };
}

const restrictedNow = (sel: WhatsAppSelectors) =>
  every(sel.restrictionArea)
    .filter((area) => isVisible(area) && !closest(area, MESSAGES_AND_ROWS))
    .map((area) => norm(textOf(area, MESSAGES_AND_ROWS)).toLowerCase().slice(0, NOTICE_CHARS))
    .some((text) => holdsAny(text, sel.restrictionText));
