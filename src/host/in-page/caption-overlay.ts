// The system draws the window's buttons over the top right corner of the application's page. A page of its own would
// read their place from the browser; an embedded one is told here, in the same way.
const BUTTONS_WIDTH = 104; // minimize, maximize and close, as Chromium draws them
const BUTTONS_HEIGHT = 24; // what reaches into the page: they begin above it, on the window's edge

export function tellCaptionPlace() {
  const overlay = Object.assign(new EventTarget(), {
    getTitlebarAreaRect: () => new DOMRect(0, 0, Math.max(0, innerWidth - BUTTONS_WIDTH), BUTTONS_HEIGHT),
  });
  // In fullscreen there are none.
  const isFullscreen = () => innerWidth === screen.width && innerHeight === screen.height;
  Object.defineProperty(overlay, 'visible', { get: () => !isFullscreen() });
  Object.defineProperty(navigator, 'windowControlsOverlay', { value: overlay, configurable: true });
  addEventListener('resize', () => overlay.dispatchEvent(new Event('geometrychange')));
}
