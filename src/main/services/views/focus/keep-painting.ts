// Only a page that paints can have the focus, so the keyboard's owner paints also while it is hidden.
import type { Page, View } from '../../../../host/api';
import type { Stage } from '../stage';

export function createKeepPainting(stage: Pick<Stage, 'teamPanel' | 'views'>) {
  let painting: { view: View; end: () => void } | null = null;

  /** In place of the page before. */
  return function keepPainting(page: Page) {
    const view = [stage.teamPanel, ...[...stage.views.values()].map((service) => service.view)].find(
      (candidate) => candidate?.page === page && !candidate.isVisible,
    );
    if (view === painting?.view) return;
    const before = painting;
    painting = view ? { view, end: view.holdRealSize({ restsWhenMinimized: true }) } : null;
    before?.end();
  };
}
