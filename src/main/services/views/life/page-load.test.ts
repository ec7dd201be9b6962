import { expect, test } from 'vitest';
import type { ServiceLoadError } from '../../../../shared/services/runtime-state';
import { createPageLoad, isPainted, type LoadEvent, type LoadStep, statusOf } from './page-load';

const errorOf = (kind: ServiceLoadError['kind']): ServiceLoadError => ({
  code: kind,
  message: '',
  kind,
  retryAt: null,
});
const offline: LoadEvent = { type: 'failed', error: errorOf('offline') };
const proxy: LoadEvent = { type: 'failed', error: errorOf('proxy') };
const hangs: LoadEvent = { type: 'unresponsive', error: errorOf('unresponsive') };
const opened: LoadEvent[] = ['asked', 'started', 'painted', 'finished'];

/** What happened, how far the page is, what the service shows of it, and whether the page can be seen. */
const cases: Array<[string, LoadEvent[], LoadStep, string, boolean]> = [
  ['a page that loads', opened, 'ready', 'ready', true],
  ['a load that leads nowhere leaves the page as it was', [...opened, 'started', 'stopped'], 'ready', 'ready', true],
  [
    'a first page that only pauses is not ready',
    ['asked', 'started', 'painted', 'stopped'],
    'painted',
    'loading',
    true,
  ],
  [
    'the end of a failed load is no success',
    ['asked', 'started', offline, 'painted', 'finished'],
    'failed',
    'error offline',
    false,
  ],
  [
    'an error stays while it is tried again',
    [...opened, offline, 'retried', 'started'],
    'loading',
    'error offline retrying',
    false,
  ],
  ['an error goes with a new address', [...opened, offline, 'started'], 'loading', 'loading', false],
  ['the error of a route that was left', [...opened, proxy, 'retried', 'route_left'], 'loading', 'loading', false],
  ['a route error that nobody tries again', [...opened, proxy, 'route_left'], 'failed', 'error proxy', false],
  ['a crash hides the page until it is back', [...opened, 'crashed', 'painted'], 'crashed', 'loading', false],
  ['a page that hangs keeps its place', [...opened, hangs], 'ready', 'ready unresponsive', true],
  [
    'a hang is no news about a page that failed',
    [...opened, offline, hangs, 'responsive'],
    'failed',
    'error offline',
    false,
  ],
  ['before its features are ready a page cannot get on', ['crashed', 'restarted', 'started'], 'new', 'loading', false],
];
for (const [name, events, step, shown, isSeen] of cases) {
  test(name, () => {
    const load = createPageLoad(null, () => {});
    for (const event of events) load.note(event);
    const { status, error } = statusOf(load);
    const words = [status, error?.kind, error?.retrying && 'retrying'].filter(Boolean);
    expect([load.step, words.join(' '), isPainted(load)]).toEqual([step, shown, isSeen]);
  });
}
