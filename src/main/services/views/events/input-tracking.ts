// Tells the input of the person at the computer apart from what a remote viewer or automation feeds in.
import type { InputNews, InputType } from '../../../../host/api';
import type { ViewEntry } from '../service-view';
import type { ViewsDeps } from '../views-deps';

/** The browser may repeat an injected wheel event as one of its own, this late. */
const WHEEL_ECHO_MS = 1_000;
const MAX_WHEEL_ECHOES = 64;

const USER_INPUT_TYPES: ReadonlySet<InputType> = new Set([
  'mouseDown',
  'keyDown',
  'rawKeyDown',
  'touchStart',
  'gestureTap',
]);
const SCROLLS: ReadonlySet<InputType> = new Set(['gestureScroll', 'gestureFling']);
export const isGesture = (type: InputType) => USER_INPUT_TYPES.has(type);
const isActivity = (type: InputType) => !SCROLLS.has(type);

export function followInput(view: ViewEntry, { now, onUserInput }: Pick<ViewsDeps, 'now' | 'onUserInput'>) {
  const { input, page } = view;
  let wheelEchoes = 0;
  let wheelAt: number | null = null;

  const isEchoTime = (at: number) => wheelAt !== null && at >= wheelAt && at - wheelAt <= WHEEL_ECHO_MS;

  function isRemoteEcho(type: InputType, at: number): boolean {
    if (SCROLLS.has(type)) return isEchoTime(at);
    if (type !== 'mouseWheel' || wheelEchoes === 0) return false;
    if (isEchoTime(at)) {
      wheelEchoes--;
      input.remoteAt = at;
      return true;
    }
    wheelEchoes = 0;
    return false;
  }

  return page.onInput(({ type, isInjected }: InputNews) => {
    const at = now();
    if (view.automation || view.isClosing) return; // automation's own input, or the person's into a page that nobody sees
    if (isInjected) {
      if (isActivity(type)) input.remoteAt = at;
      if (type !== 'mouseWheel') return;
      wheelEchoes = Math.min(wheelEchoes + 1, MAX_WHEEL_ECHOES);
      wheelAt = at;
      return;
    }
    if (isRemoteEcho(type, at)) return;
    if (isGesture(type)) input.gestureAt = at;
    if (isActivity(type)) input.localAt = at;
    onUserInput();
  });
}
