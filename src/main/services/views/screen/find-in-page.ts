// Finds text in the page of the active service; one search at a time.
import type { FindResult } from '../../../../host/api';
import { CoreError } from '../../../../shared/base/core-error';
import { t } from '../../../base/texts/texts';
import type { KeyboardFocus } from '../focus/keyboard-focus';
import type { ViewEntry } from '../service-view';
import { isShown, livingView, type Stage } from '../stage';
import type { ViewsDeps } from '../views-deps';

export type FindAction = 'clearSelection' | 'keepSelection' | 'activateSelection';
type Search = { view: ViewEntry; text: string; matchCase: boolean };

export type FindInPage = ReturnType<typeof createFindInPage>;
export type FindInPageDeps = {
  application: Pick<ViewsDeps, 'lang' | 'onFindResult'>;
  stage: Stage;
  focus: Pick<KeyboardFocus, 'choose'>;
};

export function createFindInPage({ application, stage, focus }: FindInPageDeps) {
  const { lang, onFindResult } = application;
  let search: Search | null = null;

  function stop(action: FindAction) {
    const view = search?.view;
    search = null;
    if (view && !view.page.isDestroyed) view.page.stopFind(action);
  }

  function endIn(view: ViewEntry) {
    if (search?.view === view) stop('clearSelection');
  }
  stage.closing.on(endIn);

  return Object.freeze({
    /** The number of the request, which its results carry. */
    find(text: string, { forward = true, matchCase = false } = {}): number {
      if (stage.isAppLocked) throw new CoreError('locked', t(lang(), 'err.locked'));
      const view = livingView(stage, stage.activeId);
      if (!view || !isShown(stage, view)) throw new CoreError('no_active_view', t(lang(), 'err.findNoService'));
      const isNew = search?.view !== view || search.text !== text || search.matchCase !== matchCase;
      if (search && search.view !== view) stop('clearSelection');
      search = { view, text, matchCase };
      return view.page.find(text, { isForward: forward, isNew, matchCase });
    },
    /** Unless the selection is cleared, the person goes on in the page. */
    stopFind(action: FindAction) {
      stop(action);
      const view = livingView(stage, stage.activeId);
      if (action !== 'clearSelection' && view && isShown(stage, view) && !stage.isAppLocked) focus.choose(view.page);
    },
    end: () => stop('clearSelection'),
    /** Unless the search runs in that service. */
    endOutside(serviceId: string | null) {
      if (search && search.view.id !== serviceId) stop('clearSelection');
    },
    endIn,
    received(view: ViewEntry, result: FindResult) {
      if (search?.view === view) onFindResult(result);
    },
  });
}
