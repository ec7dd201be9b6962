// Turns what a person does on the picture into messages. Keys and text arrive in an unseen field, for input methods.
import type { Unsubscribe } from '../../../../../shared/base/event';
import { clampWheel } from '../session/outbox';
import type { ViewerSession } from '../session/viewer-session';
import { decideKey, pastingOf, resolvePoint, typingOf } from './input-rules';

const BUTTONS = ['left', 'middle'] as const;
const LINE_PX = 40;

type Place = { x: number; y: number };

const modsOf = (event: MouseEvent | KeyboardEvent) => ({
  s: event.shiftKey,
  c: event.ctrlKey,
  a: event.altKey,
  m: event.metaKey,
});

export function captureInput(video: HTMLVideoElement, field: HTMLTextAreaElement, session: ViewerSession): Unsubscribe {
  const ending = new AbortController();
  const options = { signal: ending.signal, passive: false };
  const held = new Set<(typeof BUTTONS)[number]>();
  let last = { x: 0, y: 0 };
  let finger: { start: Place; last: Place } | null = null;

  /** A drag goes on beyond the picture; nothing else happens on the bars around it. */
  function pointOf({ clientX, clientY }: Pick<MouseEvent, 'clientX' | 'clientY'>) {
    const picture = { width: video.videoWidth, height: video.videoHeight };
    const point = resolvePoint(clientX, clientY, video.getBoundingClientRect(), picture);
    if (!point || !(point.isInside || held.size > 0)) return null;
    last = { x: point.x, y: point.y };
    return last;
  }

  function onButton(event: MouseEvent) {
    const [b, point, isDown] = [BUTTONS[event.button], pointOf(event), event.type === 'mousedown'];
    if (isDown) {
      event.preventDefault();
      // An input method shows its choices beside the field.
      Object.assign(field.style, { left: `${event.clientX}px`, top: `${event.clientY}px` });
      field.focus({ preventScroll: true });
    }
    if (!b || !point || !(isDown ? held.add(b) : held.delete(b))) return;
    const c = Math.max(1, Math.min(3, event.detail));
    session.use({ t: 'm', a: isDown ? 'down' : 'up', ...point, b, c, mods: modsOf(event) });
  }

  function releaseButtons() {
    const mods = { s: false, c: false, a: false, m: false };
    for (const b of held) session.use({ t: 'm', a: 'up', ...last, b, c: 1, mods });
    held.clear();
  }

  function onMove(event: MouseEvent) {
    const point = (event.target === video || held.size > 0) && pointOf(event);
    if (point) session.use({ t: 'm', a: 'move', ...point, mods: modsOf(event) });
  }

  function onContextMenu(event: MouseEvent) {
    event.preventDefault();
    const point = pointOf(event);
    if (point) session.use({ t: 'm', a: 'ctx', ...point, b: 'right', c: 1, mods: modsOf(event) });
  }

  function onWheel(event: WheelEvent) {
    const point = pointOf(event);
    if (!point || event.ctrlKey) return;
    event.preventDefault();
    const unitPx = [1, LINE_PX, video.clientHeight][event.deltaMode]!;
    session.use({ t: 'w', ...point, dx: clampWheel(event.deltaX * unitPx), dy: clampWheel(event.deltaY * unitPx) });
  }

  /** What lies under the finger goes along with it, in the list where it began. Two fingers move the picture here. */
  function onTouch(event: TouchEvent) {
    const [touch, second] = event.touches;
    const point = touch && !second ? pointOf(touch) : null;
    const view = session.state().status?.view;
    if (!point || !view || event.type === 'touchstart') {
      finger = point && { start: point, last: point };
      return;
    }
    if (!finger) return;
    event.preventDefault();
    const [dx, dy] = [(finger.last.x - point.x) * view.w, (finger.last.y - point.y) * view.h];
    session.use({ t: 'w', ...finger.start, dx: clampWheel(dx), dy: clampWheel(dy) });
    finger.last = point;
  }

  function onKey(event: KeyboardEvent) {
    const verdict = event.isComposing ? null : decideKey(event);
    if (!verdict) return;
    event.preventDefault();
    if (event.repeat && session.isBehind()) return; // or it would go on after the key is let go
    const { key, code } = event;
    const a = event.type === 'keydown' ? 'down' : 'up';
    if (verdict === 'leave') field.blur();
    else if (verdict === 'press') session.use({ t: 'k', a, key, code, mods: modsOf(event) });
    else if (a === 'down') session.use({ t: 'cmd', n: verdict });
  }

  function onText(event: Event) {
    if ((event as InputEvent).isComposing) return;
    typingOf(field.value).forEach(session.use);
    field.value = '';
  }

  function onPaste(event: ClipboardEvent) {
    event.preventDefault();
    const messages = pastingOf(event.clipboardData?.getData('text/plain') ?? '');
    if (messages) messages.forEach(session.use);
    else session.notify('paste_too_long');
  }

  video.addEventListener('mousedown', onButton, options);
  video.addEventListener('contextmenu', onContextMenu, options);
  video.addEventListener('wheel', onWheel, options);
  video.addEventListener('touchstart', onTouch, options);
  video.addEventListener('touchmove', onTouch, options);
  window.addEventListener('mouseup', onButton, options);
  window.addEventListener('mousemove', onMove, options);
  window.addEventListener('blur', releaseButtons, options);
  field.addEventListener('keydown', onKey, options);
  field.addEventListener('keyup', onKey, options);
  field.addEventListener('input', onText, options);
  field.addEventListener('compositionend', onText, options);
  field.addEventListener('paste', onPaste, options);
  return () => {
    releaseButtons();
    ending.abort();
  };
}
