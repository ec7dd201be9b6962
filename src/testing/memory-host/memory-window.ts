// A window in memory: what it shows, where it stands and what it raises when that changes.
import type { Rectangle, Size, TitleBarColors, View, Window, WindowOptions } from '../../host/api';
import { createEventSource, createQuestion, type ReportError } from '../../host/events';
import type { MemoryPage } from './memory-page';

/**
 * A window as the application sees it, with `drive` added so that a test can play the person and
 * the system. The values under `drive` read back what the setters of background, title bar and
 * progress have stored.
 */
export type MemoryWindow = Window & {
  readonly drive: {
    /** The person presses the close button. */
    askToClose(): void;
    readyToShow(): void;
    /** Another window took the focus. */
    loseFocus(): void;
    setFullscreen(on: boolean): void;
    moveTo(bounds: Rectangle): void;
    sessionEnding(): void;
    readonly background: string;
    readonly titleBar: TitleBarColors | null;
    readonly progress: number | 'busy' | null;
  };
};

/**
 * The focus is kept outside the window: `isFocused` asks for it and `focus(null)` gives it up, so
 * a window holds no flag of its own that could disagree with another window's.
 */
export type MemoryWindowDeps = {
  id: number;
  options: WindowOptions;
  page: MemoryPage | null;
  report: ReportError;
  focus(window: Window | null): void;
  isFocused(window: Window): boolean;
  onClosed(window: Window): void;
  onFocused(window: Window): void;
};

export function createMemoryWindow({ id, options, page, report, ...deps }: MemoryWindowDeps): MemoryWindow {
  const source = () => createEventSource<void>(report);
  const events = {
    closed: source(),
    readyToShow: source(),
    shown: source(),
    hidden: source(),
    minimized: source(),
    restored: source(),
    maximized: source(),
    unmaximized: source(),
    fullscreenLeft: source(),
    resized: source(),
    moved: source(),
    focused: source(),
    blurred: source(),
    sessionEndAsked: source(),
    sessionEnding: source(),
  };
  // `close` asks `hasHandler` before it puts this question, so a window without a handler closes
  // unasked.
  const closing = createQuestion<void, boolean>(false, report);
  const mayTakePageTitle = createQuestion<{ title: string }, boolean>(false, report);
  const views: View[] = [];

  // `contentSize` wins over the size in `bounds`, and each missing side has its own default:
  // bounds of x 10, y 20 and width 500 alone give 500 by 600 at 10, 20.
  const size = options.contentSize ?? { width: options.bounds?.width ?? 800, height: options.bounds?.height ?? 600 };
  let bounds: Rectangle = { x: options.bounds?.x ?? 0, y: options.bounds?.y ?? 0, ...size };
  let minimumSize: Size = options.minimumSize ?? { width: 0, height: 0 };
  let look = {
    isDestroyed: false,
    isVisible: !options.isHidden,
    isMinimized: false,
    isMaximized: false,
    isFullscreen: false,
    title: options.title ?? '',
    background: options.background ?? '',
    titleBar: options.titleBar ?? null,
    progress: null as number | 'busy' | null,
  };
  /** Changes the state first; the event only when something is different. */
  function change(news: Partial<typeof look>, event?: { emit(value: void): void }) {
    // Compared with `!==`, key by key: a second `minimize()` finds true already there and raises
    // nothing.
    const isNew = (Object.keys(news) as Array<keyof typeof look>).some((key) => look[key] !== news[key]);
    // Replaced before the event goes out, so a listener that reads `isVisible` or `title` already
    // gets the new value.
    look = { ...look, ...news };
    if (isNew) event?.emit();
  }

  function close(isForced: boolean) {
    // A listener or page that calls `close` or `destroy` again during the closing ends here,
    // because the flag is set before anyone is told.
    if (look.isDestroyed) return;
    // Only an unforced close can be stopped, and only by a handler whose answer is false;
    // `destroy` skips the question.
    if (!isForced && closing.hasHandler() && !closing.put()) return;
    change({ isDestroyed: true, isVisible: false });
    if (deps.isFocused(window)) deps.focus(null);
    page?.close();
    // Goes through a copy, since a page that closes may lead to `removeView`, which would shift
    // the list under the loop.
    for (const view of [...views]) view.page.close();
    events.closed.emit();
    deps.onClosed(window);
  }

  page?.onTitleChanged(({ title }) => {
    // Without a handler the page's title is taken as it comes; with one, an answer of false leaves
    // the old title.
    if (!mayTakePageTitle.hasHandler() || mayTakePageTitle.put({ title })) change({ title });
  });

  const window: MemoryWindow = {
    id,
    kind: options.kind,
    get isDestroyed() {
      return look.isDestroyed;
    },
    get isVisible() {
      return look.isVisible;
    },
    get isMinimized() {
      return look.isMinimized;
    },
    get isMaximized() {
      return look.isMaximized;
    },
    get isFullscreen() {
      return look.isFullscreen;
    },
    get isFocused() {
      return deps.isFocused(window);
    },
    parent: options.parent ?? null,
    page,
    displayScale: 1,
    get bounds() {
      return bounds;
    },
    // The same as `bounds`, because maximizing and fullscreen here change a flag and leave the
    // rectangle alone.
    get normalBounds() {
      return bounds;
    },
    get contentSize() {
      return { width: bounds.width, height: bounds.height };
    },
    get minimumSize() {
      return minimumSize;
    },
    get title() {
      return look.title;
    },
    // Takes any part of a rectangle and keeps the rest. Both events come after the whole change:
    // from 0, 0 a call with x 5 raises `moved` alone, and one with x and width raises `moved`,
    // then `resized`.
    setBounds(next) {
      const old = bounds;
      bounds = { ...bounds, ...next };
      if (bounds.x !== old.x || bounds.y !== old.y) events.moved.emit();
      if (bounds.width !== old.width || bounds.height !== old.height) events.resized.emit();
    },
    setMinimumSize(next) {
      minimumSize = next;
    },
    // The order matters: `focus` refuses a window that is not visible yet.
    show() {
      window.showWithoutFocus();
      window.focus();
    },
    showWithoutFocus() {
      if (look.isDestroyed) return;
      // No event is passed, so showing a minimized window does not count as restoring it.
      change({ isMinimized: false });
      change({ isVisible: true }, events.shown);
    },
    hide() {
      change({ isVisible: false }, events.hidden);
      if (deps.isFocused(window)) {
        deps.focus(null);
        events.blurred.emit();
      }
    },
    focus() {
      // Only an explicit `canFocus: false` forbids the focus; an option left out allows it. A
      // window that already has the focus raises nothing again.
      if (look.isDestroyed || !look.isVisible || deps.isFocused(window) || options.canFocus === false) return;
      deps.focus(window);
      events.focused.emit();
      deps.onFocused(window);
    },
    // `isVisible` stays true here, so a later `show` clears the minimized flag without raising
    // `shown`.
    minimize() {
      change({ isMinimized: true }, events.minimized);
      if (deps.isFocused(window)) {
        deps.focus(null);
        events.blurred.emit();
      }
    },
    restore: () => change({ isMinimized: false }, events.restored),
    maximize() {
      // A hidden window is shown by maximizing, and `shown` comes before `maximized`. The focus is
      // not taken.
      change({ isVisible: true }, events.shown);
      change({ isMaximized: true }, events.maximized);
    },
    unmaximize: () => change({ isMaximized: false }, events.unmaximized),
    setFullscreen(on) {
      // Only leaving has an event, and only after fullscreen was on; entering changes the flag
      // silently.
      change({ isFullscreen: on }, on ? undefined : events.fullscreenLeft);
    },
    close: () => close(false),
    destroy: () => close(true),
    closing: closing.ask,
    onClosed: events.closed.listen,
    onReadyToShow: events.readyToShow.listen,
    onShown: events.shown.listen,
    onHidden: events.hidden.listen,
    onMinimized: events.minimized.listen,
    onRestored: events.restored.listen,
    onMaximized: events.maximized.listen,
    onUnmaximized: events.unmaximized.listen,
    onFullscreenLeft: events.fullscreenLeft.listen,
    onResized: events.resized.listen,
    onMoved: events.moved.listen,
    onFocused: events.focused.listen,
    onBlurred: events.blurred.listen,
    onSessionEndAsked: events.sessionEndAsked.listen,
    onSessionEnding: events.sessionEnding.listen,
    setTitle: (title) => change({ title }),
    mayTakePageTitle: mayTakePageTitle.ask,
    setBackground: (background) => change({ background }),
    setTitleBarColors: (titleBar) => change({ titleBar }),
    setMenuBarVisible() {},
    repaint() {},
    setPopupArea() {},
    setProgress: (progress) => change({ progress }),
    setTaskbarOverlay() {},
    addView(view) {
      // A view that is already here moves to the end of the list. One held elsewhere is first let
      // go by its holder, so that it never stands in two windows.
      const index = views.indexOf(view);
      if (index >= 0) views.splice(index, 1);
      else takeFromOtherWindow.get(view)?.(view);
      // Comes after the old holder has let go, because its `removeView` deletes the entry for this
      // view.
      takeFromOtherWindow.set(view, window.removeView);
      views.push(view);
    },
    removeView(view) {
      const index = views.indexOf(view);
      // Must return before the deletion below: a window that no longer holds the view would
      // otherwise erase the entry of the one that does.
      if (index < 0) return;
      views.splice(index, 1);
      takeFromOtherWindow.delete(view);
    },
    get views() {
      return [...views];
    },
    nativeHandle: null,
    drive: {
      askToClose: () => close(false),
      readyToShow: () => events.readyToShow.emit(),
      loseFocus: () => events.blurred.emit(),
      setFullscreen: (on) => window.setFullscreen(on),
      moveTo: (next) => window.setBounds(next),
      sessionEnding() {
        events.sessionEndAsked.emit();
        events.sessionEnding.emit();
      },
      get background() {
        return look.background;
      },
      get titleBar() {
        return look.titleBar;
      },
      get progress() {
        return look.progress;
      },
    },
  };
  return window;
}

/** The window that holds a view now, by the function that lets it go. */
const takeFromOtherWindow = new WeakMap<View, (view: View) => void>();
