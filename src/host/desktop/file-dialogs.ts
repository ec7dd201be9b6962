// Asks the user for a file: through the desktop's portal, or one of the small programs that many desktops have. Either
// shows a window of its own in front of ours, above everything that we draw: whoever asks takes it away when a lock comes.
import { execFile } from 'node:child_process';
import { basename, dirname } from 'node:path';
import { fileURLToPath } from 'node:url';
import type { AbortSignalLike, FileFilter, Unsubscribe } from '../api';
import type { XWindow } from '../x11-link';
import type { Bus } from './bus';
import { askPortal, type PortalOptions, readPortalVersion } from './portal';

export type FileQuestion = {
  title: string;
  filters: readonly FileFilter[];
  /** Given: asks where to save. */
  savePath?: string;
};
export type FileDialogsDeps = {
  bus: Bus;
  environment: NodeJS.ProcessEnv;
  hasProgram: (name: string) => boolean;
  /** The application's own; null where the desktop does not number its windows. */
  window: () => XWindow | null;
  /** What the program shows belongs in front of the application's window, though it cannot be told so. */
  addDialogProgram: (processId: number) => Unsubscribe;
  /** Until the answer is called, the next dialog in front of the application's window is this one and no page's. */
  expectDialog: () => Unsubscribe;
};

const FILE_CHOOSER = 'org.freedesktop.portal.FileChooser';

export function createFileDialogs({ bus, environment, hasProgram, ...deps }: FileDialogsDeps) {
  function show(question: FileQuestion, signal: AbortSignal, hasPortal: boolean): Promise<string | null> {
    if (hasPortal) return askThroughPortal(bus, question, deps.window(), signal);
    if (hasProgram('zenity')) return run('zenity', describeForZenity(question), signal);
    if (hasProgram('kdialog')) return run('kdialog', describeForKdialog(question), signal);
    throw new Error('This desktop has no file dialog: install xdg-desktop-portal or zenity');
  }

  function run(program: string, args: readonly string[], signal: AbortSignal): Promise<string | null> {
    return new Promise((resolve, reject) => {
      const options = { env: environment, encoding: 'utf8', signal } as const;
      const child = execFile(program, args, options, (error, output, problem) => {
        forget();
        if (!error) resolve(output.replace(/\n$/, '') || null);
        else if (signal.aborted) resolve(null);
        else if (error.code === 1 && !/cannot open display|could not connect/i.test(problem)) resolve(null);
        else reject(new Error(`${program} failed: ${problem.trim() || error.message}`));
      });
      const forget = child.pid === undefined ? () => {} : deps.addDialogProgram(child.pid);
      child.unref();
    });
  }

  return Object.freeze({
    /** Null: cancelled, by the person or by the signal. */
    async ask(question: FileQuestion, signal?: AbortSignalLike): Promise<string | null> {
      const hasPortal = (await readPortalVersion(bus, FILE_CHOOSER)) > 0;
      if (signal?.aborted) return null;
      const closing = new AbortController();
      const close = () => closing.abort();
      signal?.addEventListener('abort', close);
      const hasEnded = deps.expectDialog();
      try {
        return await show(question, closing.signal, hasPortal);
      } finally {
        hasEnded();
        signal?.removeEventListener('abort', close);
      }
    },
  });
}

async function askThroughPortal(
  bus: Bus,
  { title, filters, savePath }: FileQuestion,
  window: XWindow | null,
  signal: AbortSignal,
): Promise<string | null> {
  const parent = window === null ? '' : `x11:${window.toString(16)}`;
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
    args: (all) => [parent, title, all],
    options,
    signal,
  });
  const [address] = (results['uris'] as string[] | undefined) ?? [];
  return isCancelled || address === undefined ? null : fileURLToPath(address);
}

const PATTERN = 0; // as opposed to a media type
const toPatterns = (extensions: readonly string[]) =>
  extensions.map((ending) => (ending === '*' ? '*' : `*.${ending}`));
/** Only KDE's dialog finds VPN.CONF by `*.conf`. */
const inAnyCase = (pattern: string) =>
  pattern.replace(/[a-z]/gi, (letter) => `[${letter.toLowerCase()}${letter.toUpperCase()}]`);
const describeFilter = ({ name, extensions }: FileFilter) => [
  name,
  toPatterns(extensions).map((glob) => [PATTERN, inAnyCase(glob)]),
];

const describeForZenity = ({ title, filters, savePath }: FileQuestion) => [
  '--file-selection',
  `--title=${title}`,
  ...filters.map(
    ({ name, extensions }) => `--file-filter=${name} | ${toPatterns(extensions).map(inAnyCase).join(' ')}`,
  ),
  ...(savePath === undefined ? [] : ['--save', '--confirm-overwrite', `--filename=${savePath}`]),
];

const describeForKdialog = ({ title, filters, savePath }: FileQuestion) => [
  '--title',
  title,
  savePath === undefined ? '--getopenfilename' : '--getsavefilename',
  savePath ?? '.',
  filters.map(({ name, extensions }) => `${name} (${toPatterns(extensions).join(' ')})`).join('\n'),
];
