// Bundles the chat engine into one executable file in resources/bin, with SQLite's addon beside it.
import { spawnSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import { existsSync, mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import { join, resolve } from 'node:path';
import ensureSqliteAddon, { addonFile } from './sqlite-addon.mjs';

const root = resolve(import.meta.dirname, '..');
const folder = join(root, 'resources/bin', `${process.platform}-${process.arch}`);
const chatEngineFile = join(folder, process.platform === 'win32' ? 'hvchat-engine.exe' : 'hvchat-engine');
const addonBeside = join(folder, 'hvchat-sqlite.node');

const sha256 = (bytes) => createHash('sha256').update(bytes).digest('hex');

/** Another Node that only ran the tests leaves its own addon, which fits no other. */
export const isChatEngineReady = () =>
  [chatEngineFile, addonBeside].every(existsSync) && readFileSync(addonBeside).equals(readFileSync(addonFile));

/** Answers the digest of the executable, which in turn holds that of the addon. */
export async function buildChatEngine({ onBundled } = {}) {
  ensureSqliteAddon();
  mendMlsLibrary();
  const addon = readFileSync(addonFile);
  const { build } = await import('esbuild');
  const { outputFiles, metafile } = await build({
    absWorkingDir: root,
    entryPoints: ['src/programs/chat-engine/main.ts'],
    bundle: true,
    write: false,
    metafile: true,
    platform: 'node',
    target: 'node20',
    format: 'cjs',
    banner: { js: '#!/usr/bin/env node' },
    // Asked for only by cipher suites and ways of loading that the engine does not use.
    external: ['bindings', 'kerberos', '@noble/curves', '@noble/post-quantum', ...OTHER_SUITES],
    define: {
      SQLITE_ADDON_SHA256: JSON.stringify(sha256(addon)),
      ENGINE_VERSION: JSON.stringify(JSON.parse(readFileSync(join(root, 'package.json'), 'utf8')).version),
      'process.env.WS_NO_BUFFER_UTIL': 'true',
      'process.env.WS_NO_UTF_8_VALIDATE': 'true',
    },
  });
  onBundled?.(Object.keys(metafile.inputs).map((file) => join(root, file)));
  mkdirSync(folder, { recursive: true });
  // Node takes the kind of a file without an ending from the nearest package.json.
  replace(join(folder, 'package.json'), Buffer.from('{ "type": "commonjs" }\n'));
  replace(addonBeside, addon);
  replace(chatEngineFile, outputFiles[0].contents, 0o755);
  return sha256(outputFiles[0].contents);
}

const OTHER_SUITES = ['chacha20poly1305', 'dhkem-x448', 'ml-kem', 'hybridkem-x-wing'].map((name) => `@hpke/${name}`);

/** Here and not after the install, because packages are installed without their scripts. */
function mendMlsLibrary() {
  const stamp = join(root, 'node_modules/ts-mls/mended-with');
  const patch = sha256(readFileSync(join(root, 'patches/ts-mls+1.6.4.patch')));
  if (existsSync(stamp) && readFileSync(stamp, 'utf8') === patch) return;
  const words = [join(root, 'node_modules/patch-package/index.js'), '--error-on-fail', '--error-on-warn'];
  const { status, stdout, stderr } = spawnSync(process.execPath, words, { cwd: root, encoding: 'utf8' });
  if (status !== 0) throw new Error(`ts-mls could not be mended:\n${stdout}${stderr}`);
  writeFileSync(stamp, patch);
}

/** An engine may be starting from the old file at this moment. */
function replace(file, bytes, mode = 0o644) {
  if (existsSync(file) && readFileSync(file).equals(bytes)) return;
  writeFileSync(`${file}.${process.pid}`, bytes, { mode });
  renameSync(`${file}.${process.pid}`, file);
}

/** As a set-up step of the test runner. */
export default async () => void (await buildChatEngine());
