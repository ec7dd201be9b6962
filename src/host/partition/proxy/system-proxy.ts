// Which way the computer's own settings send an address. A proxy that is set, but cannot be found out or understood,
// lets nothing out: only settings that say so lead straight to a site.
import { execFile } from 'node:child_process';
import { readFile, stat } from 'node:fs/promises';
import { homedir } from 'node:os';
import { join } from 'node:path';
import type { Listen } from '../../api';
import { createEventSource, type ReportError } from '../../events';
import { createKept } from './kept';
import { DIRECT, decideWay, isImplicitlyBypassed, type ProxyServer, type Way, type WayTarget } from './proxy-rules';
import {
  type ProxySettings,
  parseEnvironment,
  parseGnomeSettings,
  parseKdeSettings,
  parseMacSettings,
  parseWindowsSettings,
} from './proxy-settings';
import { createScriptedProxy, type ScriptedProxyDeps } from './scripted-proxy';

export type SystemProxyDeps = {
  platform: string;
  environment: Readonly<Record<string, string | undefined>>;
  loadScript: ScriptedProxyDeps['load'];
  /** The program's output, or null when this computer has no such settings. Throws when it does not answer. */
  run?: (program: string, words: readonly string[]) => Promise<string | null>;
  now?: () => number;
  report?: ReportError;
};
export type SystemProxy = {
  decide(target: WayTarget): Promise<Way>;
  /** That proxy could not be reached. */
  noteDown(server: ProxyServer): void;
  /** Other settings are in force: what was connected by the earlier ones may be on a wrong way. */
  onChanged: Listen;
};

const KEEP_MS = 10_000;
const LOOK_EVERY_MS = 5_000;
/** For GNOME's settings while their file stays as it is: to ask for them takes a program. */
const KEEP_UNCHANGED_MS = 10 * 60_000;
/** On a busy computer, a small program may take long to start. */
const ANSWER_LIMIT_MS = 60_000;
const UNUSABLE: Way = Object.freeze({ kind: 'refuse', reason: 'ERR_MANDATORY_PROXY_CONFIGURATION_FAILED' });

export function createSystemProxy({
  platform,
  environment,
  loadScript,
  run = runProgram,
  now = Date.now,
  report = () => {},
}: SystemProxyDeps) {
  const settings = createKept(read, { keepMs: KEEP_MS, now });
  const changed = createEventSource(report);
  let known: { text: string; settings: ProxySettings } | null = null;
  let watch: NodeJS.Timeout | undefined;
  const scripted = createScriptedProxy({ load: loadScript, now });
  let gnome: { changedAt: number; read: () => Promise<string | null> } | null = null;

  async function readGnomeSettings(): Promise<string | null> {
    const file = join(settingsFolder(environment), 'dconf/user');
    const changedAt = await stat(file).then(
      ({ mtimeMs }) => mtimeMs,
      () => Number.NaN, // never the same: they lie elsewhere
    );
    if (gnome?.changedAt !== changedAt) {
      const ask = () => run('gsettings', ['list-recursively', 'org.gnome.system.proxy']);
      gnome = { changedAt, read: createKept(ask, { keepMs: KEEP_UNCHANGED_MS, now }) };
    }
    return gnome.read();
  }

  async function read(): Promise<ProxySettings> {
    if (platform === 'win32') {
      const key = 'HKCU\\Software\\Microsoft\\Windows\\CurrentVersion\\Internet Settings';
      return take((await run('reg', ['query', key])) ?? '', parseWindowsSettings);
    }
    if (platform === 'darwin') return take((await run('scutil', ['--proxy'])) ?? '', parseMacSettings);
    const desktop = `${environment['XDG_CURRENT_DESKTOP'] ?? ''}:${environment['DESKTOP_SESSION'] ?? ''}`;
    if (/kde|plasma/i.test(desktop)) {
      const files = await readKdeFiles(environment);
      return take(files.join('\0'), () => parseKdeSettings(files, environment));
    }
    const text = /gnome|unity|cinnamon|budgie|pantheon|mate/i.test(desktop) ? await readGnomeSettings() : null;
    return text === null ? take('', () => parseEnvironment(environment)) : take(text, parseGnomeSettings);
  }

  function take(text: string, parse: (text: string) => ProxySettings): ProxySettings {
    if (known?.text === text) return known.settings;
    const isFirst = known === null;
    known = { text, settings: parse(text) };
    if (!isFirst) changed.emit();
    return known.settings;
  }

  return Object.freeze({
    /** The first page need not wait for the settings, and an open one does not stay on the way of earlier ones. */
    start() {
      const look = () => void settings().catch(() => {});
      watch = setInterval(look, LOOK_EVERY_MS).unref();
      look();
    },
    stop: () => clearInterval(watch),
    onChanged: changed.listen,
    async decide(target: WayTarget) {
      if (isImplicitlyBypassed(target)) return DIRECT; // whatever the settings say
      const current = await settings().catch(() => undefined);
      if (current === undefined) return UNUSABLE;
      if (current === null) return DIRECT;
      if ('script' in current) return scripted.decide(current.script, target);
      const way = decideWay(target, current);
      return way.kind === 'refuse' ? UNUSABLE : way;
    },
    noteDown: scripted.noteDown,
  });
}

const settingsFolder = (environment: SystemProxyDeps['environment']) =>
  environment['XDG_CONFIG_HOME'] || join(homedir(), '.config');

async function readKdeFiles(environment: SystemProxyDeps['environment']): Promise<string[]> {
  const systemFolders = (environment['XDG_CONFIG_DIRS'] || '/etc/xdg').split(':');
  const files = [settingsFolder(environment), ...systemFolders].map((folder) => join(folder, 'kioslaverc'));
  return Promise.all(
    files.map((file) =>
      readFile(file, 'utf8').catch((error) => {
        if (error.code === 'ENOENT') return '';
        throw error;
      }),
    ),
  );
}

function runProgram(program: string, words: readonly string[]): Promise<string | null> {
  return new Promise((resolve, reject) => {
    execFile(program, words, { timeout: ANSWER_LIMIT_MS, windowsHide: true }, (error, output) => {
      if (!error) resolve(output);
      else if (error.code === 'ENOENT' || typeof error.code === 'number') resolve(null);
      else reject(error);
    });
  });
}
