// Emoji in colour on every page: tells the browser to use copies of the desktop's text fonts that have none of their
// own. They are made while the application runs, and count from its next start, so that no start waits for them.
import { execFile } from 'node:child_process';
import { existsSync } from 'node:fs';
import { mkdir, readdir, readFile, rename, rm, stat, writeFile } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { promisify } from 'node:util';
import type { ReportError } from '../../events';
import { withoutEmoji } from './without-emoji';

const PREPARE_AFTER_MS = 20_000;
const SMILING_FACE = ':charset=1f600';

export type EmojiFontsDeps = { folder: string; environment: NodeJS.ProcessEnv; report: ReportError };

export function createEmojiFonts({ folder, environment, report }: EmojiFontsDeps) {
  const settings = join(folder, 'fonts.xml');
  let timer: NodeJS.Timeout | undefined;

  async function listFonts(settingsFile?: string) {
    const env = settingsFile ? { ...environment, FONTCONFIG_FILE: settingsFile } : environment;
    const words = [SMILING_FACE, '--format', '%{color}\t%{file}\n'];
    const { stdout } = await promisify(execFile)('fc-list', words, { env });
    const fonts = stdout.split('\n').filter(Boolean).sort();
    const fileOf = (line: string) => line.slice(line.indexOf('\t') + 1);
    return {
      coloured: fonts.filter((line) => line.startsWith('True')).map(fileOf),
      plain: fonts.filter((line) => line.startsWith('False')).map(fileOf),
    };
  }

  async function replace(file: string, content: string | Buffer) {
    await writeFile(`${file}.new`, content); // the running browser still reads the old one
    await rename(`${file}.new`, file);
  }

  async function prepare() {
    const { coloured, plain } = await listFonts();
    if (coloured.length === 0) return rm(settings, { force: true });
    const times = await Promise.all(plain.map(async (file) => (await stat(file)).mtimeMs));
    const wanted = describeFonts(folder, plain, times);
    if ((await readFile(settings, 'utf8').catch(() => '')) === wanted) return;
    await rm(settings, { force: true });
    await mkdir(folder, { recursive: true });
    const copies = new Set<string>();
    for (const [index, file] of plain.entries()) {
      const font = await readFile(file);
      const copy = `${index}-${basename(file)}`;
      await replace(join(folder, copy), withoutEmoji(font) ?? font);
      copies.add(copy);
    }
    for (const name of await readdir(folder)) if (!copies.has(name)) await rm(join(folder, name));
    const draft = `${settings}.draft`;
    await writeFile(draft, wanted);
    // Also lets the desktop note what is in the copies, else the next start would have to.
    const seen = await listFonts(draft);
    if (seen.coloured.length > 0) await rename(draft, settings);
  }

  return Object.freeze({
    /** For the browser's process. Who has font settings of their own keeps them. */
    environment: (): NodeJS.ProcessEnv =>
      environment['FONTCONFIG_FILE'] || !existsSync(settings) ? {} : { FONTCONFIG_FILE: settings },
    start() {
      const begin = () =>
        prepare().catch((error) => {
          if (error.code !== 'ENOENT') report(error); // a desktop without the program
        });
      timer = setTimeout(begin, PREPARE_AFTER_MS).unref();
    },
    stop: () => clearTimeout(timer),
  });
}

function describeFonts(folder: string, files: readonly string[], times: readonly number[]): string {
  const toXml = (text: string) => text.replaceAll('&', '&amp;').replaceAll('<', '&lt;');
  return `<?xml version="1.0"?>
<!DOCTYPE fontconfig SYSTEM "fonts.dtd">
<fontconfig>
  <!-- ${times.join(' ')} -->
  <include>fonts.conf</include>
  <dir>${toXml(folder)}</dir>
  <selectfont><rejectfont>
${files.map((file) => `    <glob>${toXml(file)}</glob>`).join('\n')}
  </rejectfont></selectfont>
</fontconfig>
`;
}
