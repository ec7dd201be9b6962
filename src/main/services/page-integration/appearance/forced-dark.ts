// Shows a page dark through the DevTools protocol's emulation: it hears that the user likes it dark, and the browser
// darkens one that does not care.
import type { DebuggerConsumer, DebuggerSend, DebuggerTarget } from '../../views/manager/manager-deps';

async function setDark(send: DebuggerSend, { type }: DebuggerTarget, isOn: boolean) {
  if (type !== 'page' && type !== 'iframe') return; // workers show nothing
  const features = isOn ? [{ name: 'prefers-color-scheme', value: 'dark' }] : [];
  await Promise.all([
    send('Emulation.setEmulatedMedia', { media: '', features }),
    // Without a value the page is as light or dark as it made itself. Not every browser can do this.
    send('Emulation.setAutoDarkModeOverride', isOn ? { enabled: true } : {}).catch(() => {}),
  ]);
}

export const FORCED_DARK: DebuggerConsumer = Object.freeze({
  apply: (send: DebuggerSend, target: DebuggerTarget) => setDark(send, target, true),
  clear: (send: DebuggerSend, target: DebuggerTarget) => setDark(send, target, false),
});
