// The input of somebody on another computer, for a page that need not be shown nor have the keyboard.
import type { Page, RemoteAct } from '../../api';
import type { KeyboardLoans } from '../keyboard/keyboard-loans';
import { type Corner, findCorner } from './frame-corner';
import type { MainTarget } from './main-target';
import type { PageCursor } from './page-cursor';
import type { PageFrames } from './page-frames';
import type { PageInput } from './page-input';

export type PageRemoteDeps = {
  page: () => Page;
  main: Pick<MainTarget, 'target'>;
  frames: Pick<PageFrames, 'listIds' | 'targetOf'>;
  input: PageInput;
  cursor: Pick<PageCursor, 'target'>;
  loans: Pick<KeyboardLoans, 'lend' | 'end'>;
};

const movesFocus = ({ type }: RemoteAct) => type !== 'mouseMove' && type !== 'mouseWheel';

export function createPageRemote({ page, main, frames, input, cursor, loans }: PageRemoteDeps): Page['remote'] {
  /** Where a button went down, and the mouse belongs until it is up. */
  let grip: Corner | null = null;

  /** The act as the protocol wants it, ready to go. */
  async function prepare(act: RemoteAct): Promise<() => Promise<unknown>> {
    if (act.type === 'text') return () => input.insertText(act.text, cursor.target);
    if (act.type === 'edit') return () => input.edit(act.command);
    if ('key' in act || !main.target) return () => input.send(act);
    const { zoom } = page(); // the protocol counts in the document's pixels
    const point = { x: act.x / zoom, y: act.y / zoom };
    const held = act.type === 'mouseDown' || grip?.target.isGone ? null : grip;
    const corner = held ?? (await findCorner(frames, main.target, point));
    return () => {
      if (act.type === 'mouseDown') grip = corner;
      if (act.type === 'mouseUp') grip = null;
      return input.send({ ...act, x: point.x - corner.left, y: point.y - corner.top }, corner.target);
    };
  }

  return Object.freeze({
    async send(acts: readonly RemoteAct[], isWanted = () => true) {
      const send = async () => {
        const prepared = [];
        for (const act of acts) prepared.push(await prepare(act));
        if (page().isDestroyed || !isWanted()) return false;
        // All in one go: the first may move the focus on, as Tab does.
        await Promise.all(prepared.map((perform) => perform()));
        return true;
      };
      return acts.some(movesFocus) ? loans.lend(page(), send) : send();
    },
    end: () => loans.end(page()),
  });
}
