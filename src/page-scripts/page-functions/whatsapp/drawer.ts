// The panel that tells about the open chat: the only place where a saved contact shows its number.
import type { ChatIdentity } from '../../../shared/assistant/page-operations';
import type { DrawerReading } from '../../../shared/assistant/whatsapp-operations';
import type { WhatsAppSelectors } from '../../../shared/assistant/whatsapp-selectors';
import { all, isVisible, one, oneAt } from '../common/find';
import { click } from '../common/input';
import { isExpectedChat } from '../common/open-chat';
import { openChatOf } from './open-chat';
import { titleOf } from './title';

const PHONES_MAX = 4;

export function operateDrawer(sel: WhatsAppSelectors, action: string, expectChat: ChatIdentity | undefined) {
  const reading = readDrawer(sel, expectChat);
  const drawer = one(sel.infoDrawer);
  if (action === 'open') return { ...reading, ok: press(one(sel.main) && one(sel.chatInfoButton)) };
  if (action !== 'close' || !drawer) return { ...reading, ok: true };
  // A drawer that is already shut must not make us press some other "Close".
  return { ...reading, ok: !reading.open || press(one(sel.infoDrawerClose, drawer) ?? one(sel.infoDrawerClose)) };
}

function press(button: Element | null) {
  if (button) click(button);
  return button !== null;
}

function readDrawer(sel: WhatsAppSelectors, expectChat: ChatIdentity | undefined): DrawerReading {
  const { element: drawer, index } = oneAt(sel.infoDrawer);
  const open = drawer !== null && isVisible(drawer);
  const group = open && one(sel.infoDrawerGroup, drawer) !== null;
  const found = open && !group ? sel.infoDrawerPhone.map((each) => all(each, drawer).map(titleOf).filter(isPhone)) : [];
  const phoneIndex = found.findIndex((phones) => phones.length > 0);
  return {
    open,
    group,
    phones: found[phoneIndex]?.slice(0, PHONES_MAX) ?? [],
    isExpected: isExpectedChat(openChatOf(sel), expectChat),
    idx: { infoDrawer: index, infoDrawerPhone: phoneIndex },
  };
}

const isPhone = (text: string) => /^\+?[\d\s().-]{8,24}$/.test(text) && text.replace(/\D/g, '').length >= 8;
