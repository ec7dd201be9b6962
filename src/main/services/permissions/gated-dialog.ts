// Shows a native dialog about a service only while nothing hides that service, and closes it the moment something does:
// the dialog's text would tell what the lock or the privacy screen hides.
import type { Dialogs } from '../../../host/api';

export type DialogGate = {
  /** True while no dialog about this service may be on the screen. */
  closed(serviceId: string): boolean;
  onChange(listener: () => void): () => void;
};

/** A gate that cannot tell is closed. */
export function dialogGateClosed(gate: DialogGate, serviceId: string): boolean {
  try {
    return gate.closed(serviceId) !== false;
  } catch {
    return true;
  }
}

/** Null: not shown, or closed without the person's answer. `show` closes its dialog when the signal is aborted. */
export async function showGatedDialog<T>(
  gate: DialogGate,
  serviceId: string,
  show: (signal: AbortSignal) => Promise<T | null>,
): Promise<T | null> {
  if (dialogGateClosed(gate, serviceId)) return null;
  const closing = new AbortController();
  const { signal } = closing;
  const closed = new Promise<null>((resolve) => {
    signal.addEventListener('abort', () => resolve(null));
  });
  const unsubscribe = gate.onChange(() => {
    if (dialogGateClosed(gate, serviceId)) closing.abort();
  });
  try {
    const answer = await Promise.race([show(signal), closed]);
    return signal.aborted || dialogGateClosed(gate, serviceId) ? null : answer;
  } finally {
    unsubscribe();
  }
}

/** Those in which the application itself asks for a file: they are about no service, so only what hides all closes them. */
export function gateFileDialogs(gate: DialogGate, dialogs: Dialogs): Dialogs {
  return Object.freeze({
    ...dialogs,
    openFile: (question) => showGatedDialog(gate, '', (signal) => dialogs.openFile({ ...question, signal })),
    saveFile: (question) => showGatedDialog(gate, '', (signal) => dialogs.saveFile({ ...question, signal })),
  } satisfies Dialogs);
}
