// What the address "send?phone=" leads to: a busy dialog, then the chat or a dialog that stays.
import type { Chat } from '../model/chat';
import { type Child, h } from '../page/elements';
import type { Session } from '../page/session';

export type PhoneLinkDeps = { session: Session; layer: HTMLElement; open: (chat: Chat) => Promise<void> };

export async function followPhoneLink({ session, layer, open }: PhoneLinkDeps, phone: string) {
  const close = () => layer.replaceChildren();
  const button = (label: string, click: () => void = close) => h('button.solid', { click }, label);
  const show = (text: string, ...below: Child[]) => {
    const popup = h('.popup', { 'data-animate-modal-popup': 'true' }, h('p', {}, text), h('.buttons', {}, ...below));
    layer.replaceChildren(h('.backdrop', { role: 'dialog', 'aria-modal': 'true' }, popup));
  };

  async function openChat() {
    const chat = [...session.chats.values()].find((known) => known.kind === 'person' && known.phone === phone);
    if (!chat) {
      const text = session.say(
        'Phone number shared via url is invalid.',
        'Nomor telepon yang dibagikan via url tidak valid.',
      );
      return show(text, button('OK'));
    }
    await open(chat);
    close();
  }

  show(session.say('Starting chat', 'Memulai chat'), h('progress'), button(session.say('Cancel', 'Batal')));
  await session.late('open');
  if (!layer.firstChild) return;
  const { phoneDialog } = session.setup;
  if (phoneDialog === 'use_here') {
    const text = session.say('WhatsApp is open in another window.', 'WhatsApp terbuka di jendela lain.');
    show(text, button(session.say('Close', 'Tutup')), button(session.say('Use here', 'Gunakan di sini'), openChat));
  } else if (phoneDialog === 'nameless') {
    show(session.say('That did not work.', 'Itu tidak berhasil.'), button('OK'));
  } else {
    await openChat();
  }
}
