// A page may sign in without anybody touching it, as when a phone scans its code. This tells when a page's cookies may
// have changed: a script has set one, or the site has answered at an address that the document had not asked before.
import { randomBytes } from 'node:crypto';
import { ISOLATED_WORLD } from '../browser/page/first-scripts';
import type { Target } from '../browser/target';

const BINDING = `tellSiteNews${randomBytes(4).toString('hex')}`;

// Pages ask and set the same things again all day, which is no news. What varies in an address is mostly a number.
const script = `{
  const known = new Set();
  const take = (things) => {
    const isNew = things.filter((thing) => !known.has(thing) && known.size < 500 && known.add(thing)).length > 0;
    if (isNew) ${BINDING}('');
  };
  const isAsked = ({ initiatorType }) => initiatorType === 'fetch' || initiatorType === 'xmlhttprequest';
  const placeOf = ({ name }) => name.replace(/[?#].*/s, '').replace(/[^/]*\\d[^/]*/g, '');
  new PerformanceObserver((list) => take(list.getEntries().filter(isAsked).map(placeOf))).observe({ type: 'resource' });
  globalThis.cookieStore?.addEventListener('change', ({ changed, deleted }) => {
    for (const { name } of deleted) known.delete('cookie ' + name);
    take(changed.map(({ name }) => 'cookie ' + name));
  });
}`;

export async function followSiteNews(target: Target, onNews: () => void) {
  target.on('Runtime.bindingCalled', ({ name }) => name === BINDING && onNews());
  await Promise.all([
    target.send('Runtime.enable'),
    target.send('Runtime.addBinding', { name: BINDING, executionContextName: ISOLATED_WORLD }),
    target.send('Page.addScriptToEvaluateOnNewDocument', { worldName: ISOLATED_WORLD, source: script }),
  ]);
}
