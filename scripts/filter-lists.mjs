// The filter lists of ad blocking. Their licence keeps them out of the repository, so they are fetched once for this
// machine and copied into `resources/filter-lists`. Newer ones that a person puts there stay.
import { cpSync, existsSync, mkdtempSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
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

const fileOf = (folder, { id }) => join(folder, `${id}.txt`);
const hasAll = (folder) => LISTS.every((list) => existsSync(fileOf(folder, list)));

/** When one was last put here. Of one that is missing nobody knows, so it counts as new. */
export const lastListChange = () =>
  hasAll(listsFolder) ? Math.max(...LISTS.map((list) => statSync(fileOf(listsFolder, list)).ctimeMs)) : Infinity;

/** Those that can be had, each with its `text`. The terminal hears why one is missing. */
export async function getFilterLists() {
  if (!hasAll(listsFolder)) {
    if (!hasAll(cachedFolder)) await fillCache();
    for (const name of [SNAPSHOT_FILE, ...LISTS.map(({ id }) => `${id}.txt`)]) {
      const [from, to] = [join(cachedFolder, name), join(listsFolder, name)];
      if (existsSync(from) && !existsSync(to)) copyWhole(from, to);
    }
  }
  const snapshotFile = join(listsFolder, SNAPSHOT_FILE);
  return {
    snapshot: existsSync(snapshotFile) ? readFileSync(snapshotFile, 'utf8') : 'local',
    lists: LISTS.filter((list) => existsSync(fileOf(listsFolder, list))).map((list) => ({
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
  for (const list of LISTS) {
    const answer = await fetch(list.url, { signal: AbortSignal.timeout(FETCH_LIMIT_MS) }).catch((error) => {
      throw new Error(`${list.url}: ${error.cause?.message ?? error.message}`);
    });
    const text = await answer.text();
    if (!answer.ok || !text.startsWith('[Adblock')) throw new Error(`${list.url}: no list (status ${answer.status})`);
    writeFileSync(fileOf(folder, list), text);
  }
  return new Date().toISOString().slice(0, 10);
}
