// The desktop's own proxy settings, read anew now and then. Automatic configuration scripts are not run:
// with them, and whenever nothing can be read, connections are direct.
import { execFile } from 'node:child_process';
import {
  DIRECT,
  decideWay,
  type ProxyTable,
  parseBypassRules,
  parseProxyServer,
  type Way,
  type WayTarget,
} from './proxy-rules';

export type SystemProxyDeps = {
  platform: string;
  environment: Readonly<Record<string, string | undefined>>;
  /** The program's output, or null when it cannot be run. */
  run?: (program: string, words: readonly string[]) => Promise<string | null>;
  now?: () => number;
};
export type SystemProxy = { decide(target: WayTarget): Promise<Way> };

const KEEP_MS = 10_000;

export function createSystemProxy({
  platform,
  environment,
  run = runProgram,
  now = Date.now,
}: SystemProxyDeps): SystemProxy {
  let readAt = Number.NEGATIVE_INFINITY;
  let table: Promise<ProxyTable | null> = Promise.resolve(null);

  async function read(): Promise<ProxyTable | null> {
    if (platform === 'win32') {
      const key = 'HKCU\\Software\\Microsoft\\Windows\\CurrentVersion\\Internet Settings';
      return parseWindowsSettings((await run('reg', ['query', key])) ?? '');
    }
    if (platform === 'darwin') return parseMacSettings((await run('scutil', ['--proxy'])) ?? '');
    const desktop = environment['XDG_CURRENT_DESKTOP'] ?? '';
    const settings = /gnome|unity|cinnamon|budgie|pantheon|mate/i.test(desktop)
      ? await run('gsettings', ['list-recursively', 'org.gnome.system.proxy'])
      : null;
    return settings === null ? parseEnvironment(environment) : parseGnomeSettings(settings);
  }

  return Object.freeze({
    async decide(target: WayTarget) {
      if (now() - readAt > KEEP_MS) {
        readAt = now();
        table = read().catch(() => null);
      }
      const current = await table;
      return current ? decideWay(target, current) : DIRECT;
    },
  });
}

export function parseEnvironment(environment: SystemProxyDeps['environment']): ProxyTable | null {
  const value = (name: string) => environment[name] || environment[name.toUpperCase()];
  const all = value('all_proxy');
  return toTable(
    { http: value('http_proxy') ?? all, https: value('https_proxy') ?? all },
    // Here a plain name also stands for everything below it.
    (value('no_proxy') ?? '').replace(/(^|[,\s])\.?(?=[a-z][\w-]*\.)([^,\s]+)/gi, '$1$2,*.$2'),
  );
}

export function parseGnomeSettings(text: string): ProxyTable | null {
  const read = (key: string) =>
    text
      .match(new RegExp(`^org\\.gnome\\.system\\.proxy${key.replace('.', '\\.')} (.*)$`, 'm'))?.[1]
      ?.replace(/^'|'$/g, '') ?? '';
  if (read(' mode') !== 'manual') return null;
  const server = (name: string, scheme: string) =>
    read(`.${name} host`) && read(`.${name} port`) !== '0'
      ? `${scheme}://${read(`.${name} host`)}:${read(`.${name} port`)}`
      : undefined;
  const ignored = [...read(' ignore-hosts').matchAll(/'([^']+)'/g)].map(([, rule]) => rule).join(',');
  return toTable(
    { http: server('http', 'http'), https: server('https', 'http'), socks: server('socks', 'socks5') },
    ignored,
  );
}

export function parseWindowsSettings(text: string): ProxyTable | null {
  const read = (name: string) => text.match(new RegExp(`^\\s*${name}\\s+REG_\\w+\\s+(.*?)\\s*$`, 'm'))?.[1] ?? '';
  if (!/^0x0*1$/.test(read('ProxyEnable'))) return null;
  const entries = read('ProxyServer')
    .split(';')
    .map((entry) => entry.match(/^(?:(\w+)=)?(.*)$/)?.slice(1) ?? []);
  return toTable(Object.fromEntries(entries.map(([scheme = '', server]) => [scheme, server])), read('ProxyOverride'));
}

export function parseMacSettings(text: string): ProxyTable | null {
  const read = (name: string) => text.match(new RegExp(`^\\s*${name} : (.*)$`, 'm'))?.[1] ?? '';
  const server = (name: string, scheme: string) =>
    read(`${name}Enable`) === '1' ? `${scheme}://${read(`${name}Proxy`)}:${read(`${name}Port`)}` : undefined;
  const exceptions = text.match(/ExceptionsList : <array> \{([^}]*)\}/)?.[1] ?? '';
  const ignored = [...exceptions.matchAll(/\d+ : (\S+)/g)].map(([, rule]) => rule).join(',');
  return toTable(
    { http: server('HTTP', 'http'), https: server('HTTPS', 'http'), socks: server('SOCKS', 'socks5') },
    ignored,
  );
}

function toTable(servers: Record<string, string | undefined>, bypass: string): ProxyTable | null {
  const parsed = Object.entries(servers).flatMap(([scheme, server]) =>
    server ? [[scheme, parseProxyServer(withoutLogin(server), scheme === 'socks' ? 'socks5' : 'http')] as const] : [],
  );
  if (parsed.length === 0) return null;
  const rules = bypass.split(/[,;\s]+/).flatMap((rule) => {
    try {
      return parseBypassRules(rule);
    } catch {
      return []; // one entry of a foreign form does not take the others away
    }
  });
  return { servers: Object.fromEntries(parsed), bypass: rules };
}

// A login written into the address is not used: the proxy asks for it, and the answer comes from the application.
const withoutLogin = (server: string) => server.replace(/^(\w+:\/\/)?.*@/, '$1');

function runProgram(program: string, words: readonly string[]): Promise<string | null> {
  return new Promise((resolve) => {
    execFile(program, words, { timeout: 3_000, windowsHide: true }, (error, output) => resolve(error ? null : output));
  });
}
