// Scripts for the page's own world while a remote viewer controls a service. Dialogs would open at this computer, where
// nobody answers them, and the clipboard belongs to the person here. The page's own functions are kept under `key`.
import { LIVE_VIEW_DIALOG_EVENT, LIVE_VIEW_DIALOG_TEXT_MAX } from '../../../../shared/services/page-messages';

/** Reports dialogs and printing as an event of the page, and refuses the clipboard. Does nothing the second time. */
export const liveViewDialogGuardScript = (key: string) => `(() => {
  const key = ${JSON.stringify(key)};
  if (key in window) return;
  const clipboard = window.Clipboard && window.Clipboard.prototype;
  const documents = window.Document.prototype;
  const kept = {
    alert: window.alert,
    confirm: window.confirm,
    prompt: window.prompt,
    print: window.print,
    command: typeof documents.execCommand === 'function' ? documents.execCommand : null,
    clipboard: {},
  };
  for (const name of ['write', 'writeText', 'read', 'readText']) {
    if (clipboard && typeof clipboard[name] === 'function') kept.clipboard[name] = clipboard[name];
  }
  try {
    Object.defineProperty(window, key, { value: kept, configurable: true });
  } catch {
    return;
  }
  const report = (kind, value) => {
    try {
      let text = '';
      try {
        text = value === undefined || value === null ? '' : String(value).slice(0, ${LIVE_VIEW_DIALOG_TEXT_MAX});
      } catch {}
      const detail = JSON.stringify({ kind, text });
      window.dispatchEvent(new CustomEvent(${JSON.stringify(LIVE_VIEW_DIALOG_EVENT)}, { detail }));
    } catch {}
  };
  window.alert = (message) => void report('alert', message);
  window.confirm = (message) => (report('confirm', message), false);
  window.prompt = (message) => (report('prompt', message), null);
  window.print = () => void report('print');
  if (kept.command) {
    documents.execCommand = function (command, ...rest) {
      let name;
      try {
        name = String(command).trim().toLowerCase();
      } catch {
        return false;
      }
      if (name === 'copy' || name === 'cut' || name === 'paste') return false;
      if (name === 'print') return report('print'), false;
      return kept.command.call(this, command, ...rest);
    };
  }
  for (const name of Object.keys(kept.clipboard)) {
    clipboard[name] = () => Promise.reject(new DOMException('Clipboard access denied.', 'NotAllowedError'));
  }
})()`;

/** Gives the page its functions back. */
export const liveViewDialogRestoreScript = (key: string) => `(() => {
  const key = ${JSON.stringify(key)};
  const kept = window[key];
  if (!kept) return;
  window.alert = kept.alert;
  window.confirm = kept.confirm;
  window.prompt = kept.prompt;
  window.print = kept.print;
  try {
    if (kept.command) window.Document.prototype.execCommand = kept.command;
  } catch {}
  try {
    Object.assign(window.Clipboard.prototype, kept.clipboard);
  } catch {}
  try {
    delete window[key];
  } catch {}
})()`;
