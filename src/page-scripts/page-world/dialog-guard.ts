// Dialogs of the page. The browser opens none for it; the core shows alerts and confirmations to a person who looks at
// the page, and the page waits. Everything else is refused at once.
import type { PageDialogKind } from '../../shared/services/page-messages';
import { GUARD_EVENTS } from './guard-events';
import { apply, replaceMethod, tellFirstScript, toText } from './natives';
import type { Guard } from './start-guards';

export const installDialogGuard: Guard = (secret) => {
  const { toLowerCase } = String.prototype;
  const mayOpen = (kind?: PageDialogKind) => tellFirstScript(secret + GUARD_EVENTS.mayOpenDialog, kind);
  const show = (kind: PageDialogKind, text: string) => tellFirstScript(secret + GUARD_EVENTS.showDialog, [kind, text]);

  replaceMethod(window, 'alert', (_native, _receiver, args) => {
    if (mayOpen('alert')) show('alert', args.length === 0 ? '' : toText(args[0]));
  });
  replaceMethod(window, 'confirm', (_native, _receiver, args) => {
    return mayOpen('confirm') && show('confirm', args[0] === undefined ? '' : toText(args[0]));
  });
  replaceMethod(window, 'prompt', () => null); // there is no dialog for it
  replaceMethod(window, 'print', (native, receiver, args) => {
    if (mayOpen()) apply(native, receiver, args);
  });
  replaceMethod(Document.prototype, 'execCommand', (native, receiver, args) => {
    if (args.length === 0) return apply(native, receiver, args);
    const command = toText(args[0]); // read once: it must not change its mind
    if (apply(toLowerCase, command, []) === 'print' && !mayOpen()) return false;
    return apply(native, receiver, [command, args[1], args[2]]);
  });
};
