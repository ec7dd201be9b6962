// Asks the user for a file: through the desktop's portal, or one of the small programs that many desktops have.
import { execFile } from 'node:child_process';
import { basename, dirname } from 'node:path';
import { fileURLToPath } from 'node:url';
import type { FileFilter } from '../api';
import type { Bus } from './bus';
import { askPortal, type PortalOptions, readPortalVersion } from './portal';

export type FileQuestion = {
  title: string;
  filters: readonly FileFilter[];
  /** Given: asks where to save. */
  savePath?: string;
};
export type FileDialogsDeps = { bus: Bus; environment: NodeJS.ProcessEnv; hasProgram: (name: string) => boolean };

const FILE_CHOOSER = 'org.freedesktop.portal.FileChooser';

export function createFileDialogs({ bus, environment, hasProgram }: FileDialogsDeps) {
  /** Null: cancelled. */
  return async function askFile(question: FileQuestion): Promise<string | null> {
    if ((await readPortalVersion(bus, FILE_CHOOSER)) > 0) return askThroughPortal(bus, question);
    if (hasProgram('zenity')) return run('zenity', describeForZenity(question));
    if (hasProgram('kdialog')) return run('kdialog', describeForKdialog(question));
    throw new Error('This desktop has no file dialog: install xdg-desktop-portal or zenity');
  };

  function run(program: string, args: readonly string[]): Promise<string | null> {
    return new Promise((resolve, reject) => {
      const child = execFile(program, args, { env: environment, encoding: 'utf8' }, (error, output, problem) => {
        if (!error) resolve(output.replace(/\n$/, '') || null);
        else if (error.code === 1 && !/cannot open display|could not connect/i.test(problem)) resolve(null);
        else reject(new Error(`${program} failed: ${problem.trim() || error.message}`));
      });
      child.unref();
    });
  }
}

async function askThroughPortal(bus: Bus, { title, filters, savePath }: FileQuestion): Promise<string | null> {
  const options: PortalOptions = [
    ['modal', ['b', true]],
    ...(filters.length > 0 ? [['filters', ['a(sa(us))', filters.map(describeFilter)]] as const] : []),
    ...(savePath === undefined
      ? []
      : [
          ['current_name', ['s', basename(savePath)]] as const,
          ['current_folder', ['ay', Buffer.from(`${dirname(savePath)}\0`)]] as const,
        ]),
  ];
  const { isCancelled, results } = await askPortal(bus, {
    interface: FILE_CHOOSER,
    member: savePath === undefined ? 'OpenFile' : 'SaveFile',
    signature: 'ssa{sv}',
    args: (all) => ['', title, all],
    options,
  });
  const [address] = (results['uris'] as string[] | undefined) ?? [];
  return isCancelled || address === undefined ? null : fileURLToPath(address);
}

const PATTERN = 0; // as opposed to a media type
const toPatterns = (extensions: readonly string[]) =>
  extensions.map((ending) => (ending === '*' ? '*' : `*.${ending}`));
const describeFilter = ({ name, extensions }: FileFilter) => [
  name,
  toPatterns(extensions).map((glob) => [PATTERN, glob]),
];

const describeForZenity = ({ title, filters, savePath }: FileQuestion) => [
  '--file-selection',
  `--title=${title}`,
  ...filters.map(({ name, extensions }) => `--file-filter=${name} | ${toPatterns(extensions).join(' ')}`),
  ...(savePath === undefined ? [] : ['--save', '--confirm-overwrite', `--filename=${savePath}`]),
];

const describeForKdialog = ({ title, filters, savePath }: FileQuestion) => [
  '--title',
  title,
  savePath === undefined ? '--getopenfilename' : '--getsavefilename',
  savePath ?? '.',
  filters.map(({ name, extensions }) => `${name} (${toPatterns(extensions).join(' ')})`).join('\n'),
];
