// Compiles the filter lists into the two files that the application reads: `engine.bin` and its `version.json`.
// Run as a program it always builds; `ensureBlockerBundle` builds only when the lists or the engine have changed.
import { createHash } from 'node:crypto';
import { mkdirSync, readFileSync, renameSync, statSync, writeFileSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { pathToFileURL } from 'node:url';
import { getFilterLists, lastListChange } from './filter-lists.mjs';

const root = resolve(import.meta.dirname, '..');
const bundleFolder = join(root, 'resources/adblock');
const FORMAT = 1;
const PARTS = ['ads', 'trackers'];

const sha256 = (data) => createHash('sha256').update(data).digest('hex');
const readJson = (file) => JSON.parse(readFileSync(file, 'utf8'));
const manifestFile = join(bundleFolder, 'version.json');
const engineRelease = () => readJson(join(root, 'package.json')).dependencies['@ghostery/adblocker'];

function uint32(value) {
  const bytes = Buffer.alloc(4);
  bytes.writeUInt32LE(value);
  return bytes;
}

export function encodeBundle(engineVersion, parts) {
  const withLength = (bytes) => [uint32(bytes.length), bytes];
  return Buffer.concat([
    Buffer.from('HVAB'),
    ...[FORMAT, engineVersion, parts.length].map(uint32),
    ...parts.flatMap(([name, data]) => [...withLength(Buffer.from(name)), ...withLength(data)]),
  ]);
}

/** Null also where the publisher's placeholder, such as %timestamp%, was never filled in. */
const readHeader = (text, name) => text.slice(0, 2_000).match(`\n! ${name}: ([^%\r\n]{1,64})`)?.[1] ?? null;

export async function writeBundle(folder, { snapshot, lists }) {
  const { ENGINE_VERSION, FiltersEngine, parseFilters } = await import('@ghostery/adblocker');
  const parsed = lists.map(({ text, ...list }) => ({ list, text, ...parseFilters(text) }));
  const count = (some) => ({
    network: some.reduce((sum, { networkFilters }) => sum + networkFilters.length, 0),
    cosmetic: some.reduce((sum, { cosmeticFilters }) => sum + cosmeticFilters.length, 0),
  });
  const listsOf = (part) => parsed.filter(({ list }) => list.part === part);
  const compile = (some) =>
    new FiltersEngine({
      networkFilters: some.flatMap(({ networkFilters }) => networkFilters),
      cosmeticFilters: some.flatMap(({ cosmeticFilters }) => cosmeticFilters),
    }).serialize();

  const bytes = encodeBundle(
    ENGINE_VERSION,
    PARTS.map((part) => [part, compile(listsOf(part))]),
  );
  const described = parsed.map(({ list, text, networkFilters, cosmeticFilters }) => ({
    ...list,
    version: readHeader(text, 'Version'),
    lastModified: readHeader(text, 'Last modified'),
    sha256: sha256(text),
    bytes: Buffer.byteLength(text),
    filters: networkFilters.length + cosmeticFilters.length,
  }));
  const rules = count(parsed);
  const manifest = {
    format: FORMAT,
    version: described.find(({ version }) => version)?.version ?? snapshot,
    builtAt: new Date().toISOString(),
    adblocker: engineRelease(),
    engineVersion: ENGINE_VERSION,
    sha256: sha256(bytes),
    size: bytes.length,
    rules: { ...rules, total: rules.network + rules.cosmetic },
    parts: Object.fromEntries(PARTS.map((part) => [part, count(listsOf(part))])),
    lists: described,
  };

  mkdirSync(folder, { recursive: true });
  for (const [name, data] of Object.entries({
    'engine.bin': bytes,
    'version.json': JSON.stringify(manifest, null, 2),
  })) {
    const file = join(folder, name);
    writeFileSync(`${file}.${process.pid}`, data);
    renameSync(`${file}.${process.pid}`, file);
  }
}

function isBundleOf(lists) {
  try {
    const manifest = readJson(manifestFile);
    return (
      manifest.adblocker === engineRelease() &&
      manifest.lists.map((list) => list.sha256).join() === lists.map(({ text }) => sha256(text)).join() &&
      manifest.sha256 === sha256(readFileSync(join(bundleFolder, 'engine.bin')))
    );
  } catch {
    return false;
  }
}

/** Every start asks, and reading the lists would hold it up. */
function isUntouched() {
  try {
    return statSync(manifestFile).ctimeMs > lastListChange() && readJson(manifestFile).adblocker === engineRelease();
  } catch {
    return false;
  }
}

/** Without lists there is no bundle, and the application runs without ad blocking. */
export async function ensureBlockerBundle({ isForced = false } = {}) {
  if (!isForced && isUntouched()) return;
  const found = await getFilterLists();
  if (found.lists.length > 0 && (isForced || !isBundleOf(found.lists))) await writeBundle(bundleFolder, found);
}

if (import.meta.url === pathToFileURL(process.argv[1] ?? '').href) await ensureBlockerBundle({ isForced: true });
