// A site whose pages tell it what they see, for journeys with nothing attached to the browser.
import assert from 'node:assert/strict';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { startSite } from '../fixtures/test-sites';
import { until } from './private-desktop';

const WAIT_MS = 45_000; // a busy computer takes its time for the first page

/** For a page's script. `facts` is code for what it tells, time after time: `{ text: field.value }`. */
export const telling = (facts: string) => `
  const tell = () => fetch(location.pathname + '?' + encodeURIComponent(JSON.stringify({ at: Date.now(), ...${facts} })))
    .catch(() => {})
    .finally(() => setTimeout(tell, 50)); // one after the other: they must not pile up
  setTimeout(tell);`;

/** `answer` gives its pages, each of which goes by its path. */
export async function startTellingSite<Facts extends object>(
  answer: (request: IncomingMessage, response: ServerResponse) => void,
) {
  const told = new Map<string, Facts & { at: number }>();
  const site = await startSite('telling', '', '127.0.0.1');
  site.answerWith((request, response) => {
    const { pathname, search } = new URL(request.url!, site.url);
    const page = pathname.slice(1);
    response.setHeader('Content-Type', 'text/html');
    if (search === '') answer(request, response);
    else {
      const facts = JSON.parse(decodeURIComponent(search.slice(1)));
      // On a busy computer they overtake each other.
      if (facts.at >= (told.get(page)?.at ?? 0)) told.set(page, facts);
      response.end();
    }
    return true;
  });

  return {
    url: site.url,
    told,
    /** Its pages as services of an application. */
    services: (...pages: string[]) =>
      pages.map((name, at) => ({ id: `custom-00000${at}`, type: 'custom', name, url: site.url + name })),
    async sees(page: string, wanted: Partial<Facts>) {
      const isSo = () => {
        const facts = told.get(page);
        return Object.entries(wanted).every(([name, value]) => facts?.[name as keyof Facts] === value);
      };
      await until(isSo, '', WAIT_MS).catch(() =>
        assert.fail(`${page}: ${JSON.stringify(told.get(page))}, not ${JSON.stringify(wanted)}`),
      );
    },
    stop: site.stop,
  };
}
