// The input of somebody on another computer, for a page that need not be shown nor have the keyboard.
import type { Page, RemoteAct } from '../../api';
import type { KeyboardLoans } from '../keyboard/keyboard-loans';
import type { PageInput } from './page-input';

export type PageRemoteDeps = { page: () => Page; input: PageInput; loans: Pick<KeyboardLoans, 'lend' | 'end'> };

const movesFocus = ({ type }: RemoteAct) => type !== 'mouseMove' && type !== 'mouseWheel';

export function createPageRemote({ page, input, loans }: PageRemoteDeps): Page['remote'] {
  function perform(act: RemoteAct): Promise<unknown> {
    if (act.type === 'text') return input.insertText(act.text);
    if (act.type === 'edit') return input.edit(act.command);
    if ('key' in act) return input.send(act);
    const { zoom } = page(); // the protocol counts in the document's pixels
    return input.send({ ...act, x: act.x / zoom, y: act.y / zoom });
  }

  return Object.freeze({
    async send(acts: readonly RemoteAct[], isWanted = () => true) {
      const send = async () => {
        if (page().isDestroyed || !isWanted()) return false;
        // All in one go: the first may move the focus on, as Tab does.
        await Promise.all(acts.map(perform));
        return true;
      };
      return acts.some(movesFocus) ? loans.lend(page(), send) : send();
    },
    end: () => loans.end(page()),
  });
}
