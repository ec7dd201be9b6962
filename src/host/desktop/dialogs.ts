// All boxes in which the application asks or tells the user something.
import type { Dialogs, MessageBox, Window } from '../api';
import type { createEarlyBoxes } from './early-boxes';
import type { createFileDialogs } from './file-dialogs';
import type { createMessageBoxes } from './message-boxes';

export type DialogsDeps = {
  earlyBoxes: ReturnType<typeof createEarlyBoxes>;
  messageBox: ReturnType<typeof createMessageBoxes>;
  askFile: ReturnType<typeof createFileDialogs>['ask'];
};

export function createDialogs({ earlyBoxes, messageBox, askFile }: DialogsDeps): Dialogs {
  return Object.freeze({
    ...earlyBoxes,
    messageBox: (box: MessageBox, parent?: Window) => messageBox(box, parent),
    openFile: ({ title, filters = [], signal }: Parameters<Dialogs['openFile']>[0]) =>
      askFile({ title, filters }, signal),
    saveFile: ({ title = '', defaultPath, filters = [], signal }: Parameters<Dialogs['saveFile']>[0]) =>
      askFile({ title, filters, savePath: defaultPath }, signal),
  });
}
