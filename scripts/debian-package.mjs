// Debian's packages hold more than programs. This only unpacks one, and installs nothing.
import { spawnSync } from 'node:child_process';
import { mkdtempSync, readdirSync } from 'node:fs';
import { join } from 'node:path';

const FETCH_LIMIT_MS = 20_000;

/** Into a new folder below `folder`. */
export function unpackDebianPackage(name, folder) {
  const workshop = mkdtempSync(join(folder, `${name}-`));
  function run(program, ...words) {
    const options = { cwd: workshop, encoding: 'utf8', timeout: FETCH_LIMIT_MS };
    const { status, error, stderr } = spawnSync(program, words, options);
    if (status !== 0) throw new Error(`${program} ${words[0]}: ${error?.message ?? stderr.trim()}`);
  }
  // Without a network its retries would hold up every start.
  const apt = (...words) => run('apt-get', ...words, '-o', 'Acquire::Retries=0');
  try {
    apt('download', name);
  } catch (error) {
    if (process.getuid?.() !== 0) throw error;
    apt('update'); // a new machine knows no packages yet
    apt('download', name);
  }
  const file = readdirSync(workshop).find((one) => one.endsWith('.deb'));
  run('dpkg-deb', '-x', file, 'unpacked');
  return { unpacked: join(workshop, 'unpacked'), version: file.match(/_([\d.]+)/)[1] };
}
