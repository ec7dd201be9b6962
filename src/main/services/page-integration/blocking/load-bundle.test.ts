/*
 * Damages a freshly written bundle in one way per case and checks how `loadBundle` answers.
 * `setup` writes the bundle to a temporary folder and hands out the tools that alter it; each row
 * of the table uses them once, and the loop flattens the result to "ok" or to reason and detail
 * before matching it. `loadBundle` stops at the first check that fails, so a case has to satisfy
 * the earlier checks to reach the one it is about.
 */
import assert from 'node:assert/strict';
import { createHash } from 'node:crypto';
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { onTestFinished, test } from 'vitest';
import { encodeBundle } from '../../../../../scripts/blocker-bundle.mjs';
import { writeTestBundle } from '../../../../testing/fixtures/test-bundle';
import { decodeBundle } from './bundle-format';
import { loadBundle } from './load-bundle';

async function setup() {
  const dir = mkdtempSync(join(tmpdir(), 'bundle-'));
  onTestFinished(() => rmSync(dir, { recursive: true }));
  await writeTestBundle(dir);
  const bytes = readFileSync(join(dir, 'engine.bin'));
  const { engineVersion, parts } = decodeBundle(bytes);
  const put = (name: string, data: string | Buffer) => writeFileSync(join(dir, name), data);
  const manifest = JSON.parse(readFileSync(join(dir, 'version.json'), 'utf8'));
  // Spreads over the manifest as it was first written, so a second call drops the changes of the
  // first.
  const claim = (changes: object) => put('version.json', JSON.stringify({ ...manifest, ...changes }));
  /** With a manifest that vouches for them. */
  function replace(next: Buffer) {
    put('engine.bin', next);
    // Size and hash are recomputed for the new bytes. Otherwise these cases would end at the size
    // or checksum check and never reach the decoding.
    claim({ size: next.length, sha256: createHash('sha256').update(next).digest('hex') });
  }
  // A name the real bundle lacks, such as "extra", gets three zero bytes. The version goes into
  // the header only: the manifest keeps the right one, so a header with version 1 passes the probe
  // and is refused while decoding.
  const withParts = (names: string[], version = engineVersion) =>
    replace(
      encodeBundle(
        version,
        names.map((name) => [name, parts.get(name) ?? new Uint8Array(3)]),
      ),
    );
  return { dir, bytes, put, claim, replace, withParts, remove: (name: string) => rmSync(join(dir, name)) };
}

/**
 * The patterns are anchored at the start, where the reason stands, so the right words under a
 * wrong reason still fail.
 */
const cases: Array<[string, (bundle: Awaited<ReturnType<typeof setup>>) => void, RegExp]> = [
  ['as it was built', () => {}, /^ok$/],
  ['a further part, at any offset', ({ withParts }) => withParts(['extra', 'trackers', 'ads']), /^ok$/],
  ['no manifest', ({ remove }) => remove('version.json'), /^missing version.json/],
  ['no engines', ({ remove }) => remove('engine.bin'), /^missing engine.bin/],
  ['a cut manifest', ({ put }) => put('version.json', '{'), /^manifest_invalid .*bukan JSON/],
  ['a manifest of another format', ({ claim }) => claim({ format: 2 }), /^manifest_invalid .*skema/],
  ['made for another engine', ({ claim }) => claim({ engineVersion: 1 }), /^engine_version/],
  ['cut', ({ put, bytes }) => put('engine.bin', bytes.subarray(1)), /^size_mismatch/],
  ['changed', ({ put, bytes }) => put('engine.bin', bytes.fill('x', 99, 103)), /^checksum_mismatch/],
  ['a foreign file', ({ replace }) => replace(Buffer.alloc(40)), /^corrupt .*bukan bundel/],
  ['a part that runs past the end', ({ replace, bytes }) => replace(bytes.subarray(0, -1)), /^corrupt .*terpotong/],
  ['a byte too many', ({ replace, bytes }) => replace(Buffer.from([...bytes, 0])), /^corrupt .*1 byte sisa/],
  ['a part twice', ({ withParts }) => withParts(['ads', 'ads']), /^corrupt .*tidak sah: ads/],
  ['a part missing', ({ withParts }) => withParts(['ads']), /^corrupt .*"trackers" tidak ada/],
  ['a header of another engine', ({ withParts }) => withParts(['ads', 'trackers'], 1), /^corrupt .*VERSION 1,/],
];
for (const [name, change, expected] of cases) {
  test(`a bundle: ${name}`, async () => {
    const bundle = await setup();
    change(bundle);
    const loaded = await loadBundle(bundle.dir);
    assert.match(loaded.ok ? 'ok' : `${loaded.reason} ${loaded.detail}`, expected);
  });
}
