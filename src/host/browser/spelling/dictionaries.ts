// The dictionaries that came with the application, and where the browser looks for them.
import { existsSync, type FSWatcher, mkdirSync, rmSync, symlinkSync, watch } from 'node:fs';
import { join } from 'node:path';
import { attempt } from '../../attempt';
import { createEventSource, type ReportError } from '../../events';

/**
 * Without their ending. The numbers belong to the browser's version, and it opens nothing else: `strace` shows what it
 * tries. Of a language that is not here it knows no dictionary.
 */
const BROWSER_FILES: Readonly<Record<string, readonly string[]>> = {
  id: ['id-ID-3-0'],
  'en-US': ['en-US-10-2', 'en-US-10-1'],
  'en-GB': ['en-GB-10-2', 'en-GB-10-1'],
  nl: ['nl-NL-3-0'],
  de: ['de-DE-3-0'],
  fr: ['fr-FR-3-0'],
  es: ['es-ES-3-0'],
  'pt-BR': ['pt-BR-3-0'],
  it: ['it-IT-3-0'],
  tr: ['tr-TR-4-0'],
  vi: ['vi-VN-3-0'],
  ru: ['ru-RU-3-0'],
  ko: ['ko-3-0'],
  hi: ['hi-IN-3-0'],
};

export type Dictionaries = ReturnType<typeof createDictionaries>;
export type DictionariesDeps = { folder: string; profileFolder: string; report: ReportError };

export function createDictionaries({ folder, profileFolder, report }: DictionariesDeps) {
  const fileOf = (language: string) => join(folder, `${language}.bdic`);
  const list = () => Object.keys(BROWSER_FILES).filter((language) => existsSync(fileOf(language)));
  const arrived = createEventSource(report);
  let watcher: FSWatcher | null = null;

  return Object.freeze({
    list,
    onArrived: arrived.listen,
    start() {
      if (!existsSync(folder) || list().length === Object.keys(BROWSER_FILES).length) return;
      // Other programs may watch as many files as the system allows: new ones then count from the next start on.
      attempt(() => {
        watcher = watch(folder, { persistent: false }, (_, name) => void (name?.endsWith('.bdic') && arrived.emit()));
      }, report);
    },
    stop: () => watcher?.close(),
    /** Each start may find the application in another folder, and the browser removes what it cannot read. */
    place(languages: readonly string[]) {
      const target = join(profileFolder, 'Dictionaries');
      const link = (language: string, name: string) => {
        const file = join(target, `${name}.bdic`);
        rmSync(file, { force: true });
        symlinkSync(fileOf(language), file);
      };
      attempt(() => {
        mkdirSync(target, { recursive: true });
        for (const language of languages) {
          for (const name of BROWSER_FILES[language] ?? []) link(language, name);
        }
      }, report);
    },
  });
}
