// The centre column. Today its chats lie in layers; in the older layout each chat is new, and the former stays hidden.
import type { Chat } from '../model/chat';
import { h } from '../page/elements';
import type { Session } from '../page/session';
import { type ChatPane, createChatPane } from './chat-pane';

export function createCentreColumn(session: Session) {
  const { isToday } = session;
  const element = h('div', { id: 'column-center' });
  const worker = isToday ? new Worker('/worker.js') : null;
  const places = new Map<Chat, number | null>();
  const layers: ChatPane[] = [];
  let former: ChatPane | null = null;
  let latestOpening = 0;

  async function prepareSend() {
    const { port1, port2 } = new MessageChannel();
    worker?.postMessage(session.delayMs('worker'), [port2]);
    await new Promise((answered) => (port1.onmessage = answered));
    port1.close();
    await new Promise(requestAnimationFrame);
  }

  function showTopLayer() {
    for (const pane of layers) pane.element.classList.toggle('active', pane === layers.at(-1));
  }

  function addLayer() {
    const pane = createChatPane({ session, places, prepareSend });
    layers.push(pane);
    element.append(pane.element);
    showTopLayer();
    return pane;
  }

  function keepLayers(count: number) {
    for (const pane of layers.splice(count)) pane.remove();
    showTopLayer();
  }

  function retire() {
    const pane = layers.pop();
    if (!pane) return;
    former?.remove();
    former = pane;
    pane.element.classList.remove('active');
  }

  /** Today the address follows the chat on top. */
  function writeFragment(chat: Chat | null | undefined) {
    const fragment = chat ? `#${chat.username ? `@${chat.username}` : chat.peerId}` : '';
    history.replaceState(null, '', location.pathname + fragment);
  }

  /** Ends at once: the chat is drawn later. Null when it is there already. */
  function choosePane(chat: Chat, by: 'row' | 'fragment') {
    const known = layers.findIndex((pane) => pane.receiver() === chat && pane.chat() === chat);
    if (by === 'row') keepLayers(1);
    else if (known >= 0) keepLayers(known + 1);
    const top = layers.at(-1)!;
    if (top === layers[known]) return null;
    const pane = by === 'fragment' && top.chat() ? addLayer() : top;
    pane.aimAt(chat);
    return pane;
  }

  async function open(chat: Chat, by: 'row' | 'fragment') {
    const opening = ++latestOpening;
    const pane = isToday ? choosePane(chat, by) : null;
    if (isToday ? pane : layers[0]?.chat() !== chat) {
      await session.late('open');
      if (opening !== latestOpening) return;
      if (!pane) retire();
      (pane ?? addLayer()).draw(chat);
    }
    session.markRead(chat);
    if (isToday || by === 'row') writeFragment(chat);
  }

  function closeTop() {
    latestOpening++;
    if (!isToday) return retire();
    if (layers.length > 1) keepLayers(layers.length - 1);
    else layers[0]?.empty();
    layers.at(-1)?.focus();
    writeFragment(layers.at(-1)?.chat());
  }

  if (isToday) addLayer();
  return Object.freeze({
    element,
    open,
    closeTop,
    closeAll() {
      keepLayers(1);
      closeTop();
    },
    top: () => layers.at(-1),
    update(chat: Chat) {
      for (const pane of layers) pane.update(chat);
    },
  });
}
