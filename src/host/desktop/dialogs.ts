// All boxes in which the application asks or tells the user something.
import type { Dialogs, MessageBox, Window } from '../api';
import type { createErrorBox } from './error-box';
import type { createFileDialogs } from './file-dialogs';
import type { createMessageBoxes } from './message-boxes';

export type DialogsDeps = {
  errorBox: ReturnType<typeof createErrorBox>;
  messageBox: ReturnType<typeof createMessageBoxes>;
  askFile: ReturnType<typeof createFileDialogs>['ask'];
};

export function createDialogs({ errorBox, messageBox, askFile }: DialogsDeps): Dialogs {
  return Object.freeze({
    errorBox,
    messageBox: (box: MessageBox, parent?: Window) => messageBox(box, parent),
    openFile: ({ title, filters = [], signal }: Parameters<Dialogs['openFile']>[0]) =>
      askFile({ title, filters }, signal),
    saveFile: ({ title = '', defaultPath, filters = [], signal }: Parameters<Dialogs['saveFile']>[0]) =>
      askFile({ title, filters, savePath: defaultPath }, signal),
  });
}
