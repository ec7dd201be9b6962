// The element that shows a page. Commands go through it where those of the protocol would act on the window around it.
import type { ShellPage } from '../target';
import type { MainTarget } from './main-target';

export type PageElement = ReturnType<typeof createPageElement>;
export type PageElementDeps = {
  id: number;
  shell: Pick<ShellPage, 'call'>;
  main: Pick<MainTarget, 'whenReady'>;
  zoom: number;
};

export function createPageElement({ id, shell, main, zoom: firstZoom }: PageElementDeps) {
  let zoom = firstZoom;
  let isMuted = false;

  const run = (command: string, ...words: unknown[]) =>
    main.whenReady(() => void shell.call('runOnView', id, command, ...words));

  function applyZoom() {
    run('setZoomMode', 'per-view'); // else it would hold for all pages of the site
    run('setZoom', zoom);
  }

  return Object.freeze({
    run,
    get zoom() {
      return zoom;
    },
    setZoom(factor: number) {
      zoom = factor;
      applyZoom();
    },
    get isMuted() {
      return isMuted;
    },
    setMuted(on: boolean) {
      isMuted = on;
      run('setAudioMuted', on);
    },
    /** It may be a new element, which knows nothing of the old one's. */
    noteAttached() {
      if (zoom !== 1) applyZoom();
      if (isMuted) run('setAudioMuted', true);
    },
    /** Each new document begins without the zoom. */
    noteCommitted() {
      if (zoom !== 1) applyZoom();
    },
  });
}
