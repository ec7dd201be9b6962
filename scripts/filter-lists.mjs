// The filter lists of ad blocking. Their licence keeps them out of the repository, so they are fetched once for this
// machine and copied into `resources/filter-lists`. Newer ones that a person puts there stay.
import { once } from 'node:events';
import {
  cpSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs';
import { get } from 'node:https';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { text } from 'node:stream/consumers';
import { cacheFolder, copyWhole } from './cache.mjs';
import { unpackDebianPackage } from './debian-package.mjs';

const listsFolder = resolve(import.meta.dirname, '../resources/filter-lists');
const cachedFolder = join(cacheFolder, 'filter-lists');
/** Says where lists without a version of their own stand. */
const SNAPSHOT_FILE = 'snapshot.txt';
/** Only unpacked, never installed: Debian's Chromium would load it as an extension at every start. */
const PACKAGE = 'webext-ublock-origin-chromium';
const PATH_IN_PACKAGE = 'usr/share/chromium/extensions/ublock-origin/assets/thirdparties/easylist';
const FETCH_LIMIT_MS = 20_000;
const MAX_REDIRECTS = 5;

const describe = (id, name, part) => ({
  id,
  name,
  part,
  url: `https://easylist.to/easylist/${id}.txt`,
  homepage: 'https://easylist.to/',
  license: 'GPL-3.0-or-later / CC BY-SA 3.0',
  attribution: 'The EasyList authors',
});
const LISTS = [describe('easylist', 'EasyList', 'ads'), describe('easyprivacy', 'EasyPrivacy', 'trackers')];

/** For Indonesian sites. Debian's package lacks it, and ad blocking works without it: a failure waits for the next day. */
const INDONESIAN_LIST = {
  id: 'abpindo',
  name: 'ABPindo',
  part: 'ads',
  url: 'https://raw.githubusercontent.com/ABPindo/indonesianadblockrules/master/subscriptions/abpindo.txt',
  homepage: 'https://github.com/ABPindo/indonesianadblockrules',
  license: 'GPL-3.0-or-later / CC BY-SA 3.0',
  attribution: 'The ABPindo authors',
};
const TRIED_FILE = join(cachedFolder, 'abpindo.tried');
const TRY_AGAIN_MS = 86_400_000;

const fileOf = (folder, { id }) => join(folder, `${id}.txt`);
const hasAll = (folder) => LISTS.every((list) => existsSync(fileOf(folder, list)));
const foundLists = () => [...LISTS, INDONESIAN_LIST].filter((list) => existsSync(fileOf(listsFolder, list)));

function isIndonesianWanted() {
  if (existsSync(fileOf(listsFolder, INDONESIAN_LIST))) return false;
  if (existsSync(fileOf(cachedFolder, INDONESIAN_LIST)) || !existsSync(TRIED_FILE)) return true;
  return Date.now() - statSync(TRIED_FILE).mtimeMs > TRY_AGAIN_MS;
}

/** When one was last put here. Of one that is missing nobody knows, so it counts as new. */
export const lastListChange = () =>
  hasAll(listsFolder) && !isIndonesianWanted()
    ? Math.max(...foundLists().map((list) => statSync(fileOf(listsFolder, list)).ctimeMs))
    : Infinity;

/** Those that can be had, each with its `text`. The terminal hears why one is missing. */
export async function getFilterLists() {
  if (!hasAll(listsFolder)) {
    if (!hasAll(cachedFolder)) await fillCache();
    for (const name of [SNAPSHOT_FILE, ...LISTS.map(({ id }) => `${id}.txt`)]) {
      const [from, to] = [join(cachedFolder, name), join(listsFolder, name)];
      if (existsSync(from) && !existsSync(to)) copyWhole(from, to);
    }
  }
  if (isIndonesianWanted()) await addIndonesianList();
  const snapshotFile = join(listsFolder, SNAPSHOT_FILE);
  return {
    snapshot: existsSync(snapshotFile) ? readFileSync(snapshotFile, 'utf8') : 'local',
    lists: foundLists().map((list) => ({
      ...list,
      text: readFileSync(fileOf(listsFolder, list), 'utf8'),
    })),
  };
}

async function fillCache() {
  console.log('Fetching the filter lists for ad blocking…');
  const reasons = [];
  for (const fetchInto of [fetchFromDebian, fetchFromPublishers]) {
    const workshop = mkdtempSync(join(tmpdir(), 'halvana-lists-'));
    try {
      writeFileSync(join(workshop, SNAPSHOT_FILE), await fetchInto(workshop));
      copyWhole(join(workshop, SNAPSHOT_FILE), join(cachedFolder, SNAPSHOT_FILE));
      for (const list of LISTS) copyWhole(fileOf(workshop, list), fileOf(cachedFolder, list));
      return;
    } catch (error) {
      reasons.push(`  ${error.message}`);
    } finally {
      rmSync(workshop, { recursive: true, force: true });
    }
  }
  console.error(`The filter lists could not be fetched:\n${reasons.join('\n')}`);
  console.error(`Ad blocking needs easylist.txt and easyprivacy.txt in ${listsFolder}`);
}

function fetchFromDebian(folder) {
  const { unpacked, version } = unpackDebianPackage(PACKAGE, folder);
  cpSync(join(unpacked, PATH_IN_PACKAGE), folder, { recursive: true });
  return version;
}

async function fetchFromPublishers(folder) {
  for (const list of LISTS) writeFileSync(fileOf(folder, list), await fetchList(list));
  return new Date().toISOString().slice(0, 10);
}

async function fetchList({ url }) {
  const signal = AbortSignal.timeout(FETCH_LIMIT_MS);
  try {
    const { status, body } = await download(url, { signal, agent: await proxyAgent() });
    if (status === 200 && body.startsWith('[Adblock')) return body;
    throw new Error(`no list (status ${status})`);
  } catch (error) {
    throw new Error(`${url}: ${error.message}`);
  }
}

async function download(url, options, redirectsLeft = MAX_REDIRECTS) {
  const request = get(url, options);
  const [answer] = await once(request, 'response');
  request.on('error', () => {}); // the answer tells it too
  const { location } = answer.headers;
  if (!location || redirectsLeft === 0) return { status: answer.statusCode, body: await text(answer) };
  answer.destroy();
  return download(new URL(location, url), options, redirectsLeft - 1);
}

/** Node's own `fetch` passes the computer's proxy by. npm and apt find it in these variables too. */
async function proxyAgent() {
  const { env } = process;
  const named = env.https_proxy || env.HTTPS_PROXY || env.all_proxy || env.ALL_PROXY;
  if (!named) return undefined;
  const proxy = named.includes('://') ? named : `http://${named}`;
  if (!proxy.startsWith('socks')) return new (await import('https-proxy-agent')).HttpsProxyAgent(proxy);
  return new (await import('socks-proxy-agent')).SocksProxyAgent(proxy);
}

async function addIndonesianList() {
  const cached = fileOf(cachedFolder, INDONESIAN_LIST);
  mkdirSync(cachedFolder, { recursive: true });
  try {
    if (!existsSync(cached)) {
      writeFileSync(TRIED_FILE, '');
      writeFileSync(`${cached}.${process.pid}`, await fetchList(INDONESIAN_LIST));
      renameSync(`${cached}.${process.pid}`, cached);
    }
    copyWhole(cached, fileOf(listsFolder, INDONESIAN_LIST));
  } catch (error) {
    console.error(`Ad blocking goes without the list for Indonesian sites: ${error.message}`);
  }
}
