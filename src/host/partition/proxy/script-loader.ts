// Fetches proxy configuration scripts. It goes straight to them: which proxies there are is what they tell.
import { readFile } from 'node:fs/promises';
import type { LookupFunction } from 'node:net';
import { createLane } from '../lane';
import { RouteError } from '../route-error';
import { createSessionFetch } from '../session-fetch';
import { DIRECT } from './proxy-rules';
import type { ProxyScript } from './proxy-script';

export type ScriptLoaderDeps = { lookup: LookupFunction; userAgent: () => string };

const ANSWER_LIMIT_MS = 15_000;
const MAX_BYTES = 1 << 20;
/** Where a network keeps its script when nobody has named one. */
const USUAL_PLACE = 'http://wpad/wpad.dat';

export function createScriptLoader({ lookup, userAgent }: ScriptLoaderDeps) {
  const fetchDirectly = createSessionFetch({
    lane: createLane({
      systemProxy: { decide: async () => DIRECT, noteDown() {}, onChanged: () => () => {} },
      lookup,
      askProxyLogin: async () => null,
    }),
    cookies: { list: async () => [], set: async () => {} },
    sendsCookies: false,
    userAgent,
    languages: () => [],
  });

  async function download(address: string): Promise<string> {
    const file = address.match(/^(?:file:\/\/(?:localhost)?)?(\/.*)$/i)?.[1];
    if (file) return readFile(decodeURIComponent(file), 'utf8');
    const { status, body } = await fetchDirectly(address, { signal: AbortSignal.timeout(ANSWER_LIMIT_MS) });
    const parts: Uint8Array[] = [];
    let size = 0;
    for await (const part of body) {
      parts.push(part);
      size += part.length;
      if (size > MAX_BYTES) throw new Error('the proxy script is too large');
    }
    if (status !== 200) throw new Error(`no proxy script, but status ${status}`);
    return Buffer.concat(parts).toString();
  }

  return async (address: string): Promise<ProxyScript | null> => {
    let text: string;
    try {
      text = await download(address || USUAL_PLACE);
    } catch (error) {
      const hasNone = address === '' && error instanceof RouteError && error.engineName === 'ERR_NAME_NOT_RESOLVED';
      if (hasNone) return null;
      throw error;
    }
    const { compileProxyScript } = await import('./proxy-script'); // few computers need it
    return compileProxyScript(text, lookup);
  };
}
