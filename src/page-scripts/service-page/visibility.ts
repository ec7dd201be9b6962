// A service sees itself as a tab of a browser would, or as always visible; the core says when and how.
import type { Core } from '../first-script/core';
import type { Guards } from '../first-script/guards';

export function startVisibilitySync(guards: Pick<Guards, 'tell'>, core: Pick<Core, 'ask' | 'onMessage'>) {
  const visibility = core.ask('svc:page-visibility', []);
  if (!visibility) return; // the page sees what the browser tells it
  guards.tell('setVisibility', visibility);
  core.onMessage('svc:page-visibility', (next) => guards.tell('setVisibility', next));
}
