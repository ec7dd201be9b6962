// Draws a message's text: formatting, emoji as pictures, and a cut when it is long.
import type { Run } from '../model/chat';
import { h } from './elements';
import type { Session } from './session';

const CUT_AFTER_CHARACTERS = 700;
const TAGS = { bold: 'strong', italic: 'em', strike: 'del', quote: 'blockquote' };
const EMOJI = /(\p{RI}\p{RI}|\p{Emoji_Presentation}\p{EMod}?\ufe0f?(?:\u200d\p{ExtPict}\p{EMod}?\ufe0f?)*)/u;

/** Fills `holder`. For a text that was cut, answers the button that shows the rest. */
export function drawText(session: Session, holder: HTMLElement, runs: Run[]): HTMLElement | null {
  let room = CUT_AFTER_CHARACTERS;
  const start = runs.map((run) => {
    const characters = [...run.text];
    const text = characters.slice(0, Math.max(0, room)).join('');
    room -= characters.length;
    return { ...run, text };
  });
  holder.append(...start.flatMap(drawRun));
  if (room >= 0) return null;
  holder.append('…');
  const showAll = () => {
    holder.replaceChildren(...runs.flatMap(drawRun));
    button.remove();
  };
  const button = h('button.read-more-button', { click: showAll }, session.say('Read more', 'Baca selengkapnya'));
  return button;
}

function drawRun({ text, mark }: Run): Array<Node | string> {
  const pieces = text.split(EMOJI).map((piece, index) => (index % 2 === 0 ? piece : drawEmoji(piece)));
  return mark ? [h(TAGS[mark], {}, ...pieces)] : pieces;
}

function drawEmoji(emoji: string) {
  const picture = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 20 20"><text y="16" font-size="16">${emoji}</text></svg>`;
  return h('img.emoji', { alt: emoji, src: `data:image/svg+xml,${encodeURIComponent(picture)}` });
}
