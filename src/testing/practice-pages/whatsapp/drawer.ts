// The panel on the right that tells about a contact or a group. Its frame comes first, its content later.
import { type Chat, writePhone } from '../model/chat';
import { drawAvatar, h } from '../page/elements';
import type { Session } from '../page/session';
import { drawIcon } from './icon';
import { titleOf } from './title';

export function drawDrawer(session: Session, chat: Chat, close: () => void): HTMLElement {
  const isGroup = chat.kind === 'group';
  const drawer = h(
    '.drawer',
    { 'data-testid': session.isToday || isGroup ? 'chat-info-drawer' : 'contact-info-drawer' },
    h(
      'header',
      {},
      h(
        'button.round',
        { 'aria-label': session.say('Close', 'Tutup'), click: close },
        drawIcon(session, 'close', 'x', 'wds-ic-close'),
      ),
      isGroup ? session.say('Group info', 'Info grup') : session.say('Contact info', 'Info kontak'),
    ),
  );
  const line = (text: string) => h(session.isToday ? 'span' : 'span.selectable-text', { dir: 'auto' }, text);
  const below = isGroup
    ? h('.members', { 'data-testid': 'section-participants' }, ...chat.members.map(writePhone).map(line))
    : h(
        'div',
        { 'data-testid': session.isToday ? 'contact-info-subtitle' : 'contact-info-phone' },
        line(chat.hidesPhone ? session.say('Business account', 'Akun bisnis') : writePhone(chat.phone)),
      );
  void session
    .late('drawer')
    .then(() => drawer.append(h('section', {}, drawAvatar(chat), h('h2', {}, titleOf(chat)), below)));
  return drawer;
}
