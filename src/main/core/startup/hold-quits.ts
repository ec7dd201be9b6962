// Nobody can end an application in order that is only half there: a quit during the start is carried out after it.
import type { App } from '../../../host/api';

export function holdQuits(app: Pick<App, 'onQuitting' | 'quit'>) {
  let isQuitWanted = false;
  const stop = app.onQuitting((request) => {
    request.prevent();
    isQuitWanted = true;
  });
  return Object.freeze({
    release() {
      stop();
      if (isQuitWanted) app.quit();
    },
  });
}
