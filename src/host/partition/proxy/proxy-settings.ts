// Reads what a desktop or the environment says about proxies.
import { type ProxyServer, type ProxyTable, parseBypassRules, parseProxyServer } from './proxy-rules';

type Environment = Readonly<Record<string, string | undefined>>;
/** `script`: where one lies that names the proxy for each address; "" has it searched for. Null: no proxy. */
export type ProxySettings = ProxyTable | { script: string } | null;

/** What is set but not understood lets nothing out. */
const NOT_UNDERSTOOD: ProxyServer = Object.freeze({ scheme: 'http', host: '127.0.0.1', port: 0 });

export function parseEnvironment(environment: Environment): ProxySettings {
  const value = (name: string) => environment[name] || environment[name.toUpperCase()];
  const all = value('all_proxy');
  const script = value('auto_proxy');
  if (script) return { script };
  return toTable(
    { http: value('http_proxy') ?? all, https: value('https_proxy') ?? all, socks: value('socks_server') },
    withNamesBelow(value('no_proxy') ?? ''),
  );
}

export function parseGnomeSettings(text: string): ProxySettings {
  const read = (key: string) =>
    text
      .match(new RegExp(`^org\\.gnome\\.system\\.proxy${key.replace('.', '\\.')} (.*)$`, 'm'))?.[1]
      ?.replace(/^(['"])(.*)\1$/, '$2')
      .replace(/\\(.)/g, '$1') ?? '';
  if (read(' mode') === 'auto') return { script: read(' autoconfig-url') };
  if (read(' mode') !== 'manual') return null;

  const hasLogin = read('.http use-authentication') === 'true';
  const login = [read('.http authentication-user'), read('.http authentication-password')].map(encodeURIComponent);
  function server(name: string, scheme: string) {
    const [host, port] = [read(`.${name} host`), read(`.${name} port`)];
    if (!host) return undefined;
    return `${scheme}://${hasLogin && name !== 'socks' ? `${login.join(':')}@` : ''}${host}${port === '0' ? '' : `:${port}`}`;
  }
  const ignored = [...read(' ignore-hosts').matchAll(/'([^']+)'/g)].map(([, rule]) => rule).join(',');
  return toTable(
    { http: server('http', 'http'), https: server('https', 'http'), socks: server('socks', 'socks5') },
    ignored,
  );
}

/** Later files are the system's own, and count where the person's say nothing. */
export function parseKdeSettings(files: readonly string[], environment: Environment): ProxySettings {
  const groups = files.map((file) => /^\[Proxy Settings\]\s*\n((?:(?!\[).*\n?)*)/m.exec(file)?.[1] ?? '');
  const read = (key: string) => {
    for (const group of groups) {
      const found = group.match(new RegExp(`^${key}(?:\\[\\$\\w+\\])*[ \\t]*=[ \\t]*(.*?)[ \\t]*$`, 'm'))?.[1];
      if (found !== undefined) return found;
    }
    return '';
  };
  const kind = read('ProxyType');
  if (kind === '') return parseEnvironment(environment);
  if (kind === '0') return null;
  if (kind === '2') return { script: read('Proxy Config Script') };
  if (kind === '3') return { script: '' };

  // The fourth kind names variables in place of the values.
  const value = (key: string) => {
    if (kind !== '4') return read(key);
    const name = read(key)
      .split(/[,\s]+/)
      .find((each) => environment[each]);
    return (name && environment[name]) || '';
  };
  const server = (key: string) => value(key).replace(/\s+(\d+)\/?$/, ':$1') || undefined;
  const table = toTable(
    { http: server('httpProxy'), https: server('httpsProxy'), socks: server('socksProxy') },
    withNamesBelow(value('NoProxyFor')),
  );
  if (!table || read('ReversedException') !== 'true') return table;
  const only = table.bypass.map((rule) => (target: Parameters<typeof rule>[0]) => rule(target) && ('keep' as const));
  return { ...table, bypass: [() => 'bypass', ...only] };
}

export function parseWindowsSettings(text: string): ProxySettings {
  const read = (name: string) => text.match(new RegExp(`^\\s*${name}\\s+REG_\\w+\\s+(.*?)\\s*$`, 'm'))?.[1] ?? '';
  const script = read('AutoConfigURL');
  if (script) return { script };
  if (!/^0x0*1$/.test(read('ProxyEnable'))) return null;
  const entries = read('ProxyServer')
    .split(';')
    .map((entry) => entry.match(/^(?:(\w+)=)?(.*)$/)?.slice(1) ?? []);
  return toTable(Object.fromEntries(entries.map(([scheme = '', server]) => [scheme, server])), read('ProxyOverride'));
}

export function parseMacSettings(text: string): ProxySettings {
  const read = (name: string) => text.match(new RegExp(`^\\s*${name} : (.*)$`, 'm'))?.[1] ?? '';
  if (read('ProxyAutoConfigEnable') === '1') return { script: read('ProxyAutoConfigURLString') };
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
    server ? [[scheme, parseServerWithLogin(server, scheme === 'socks' ? 'socks5' : 'http')] as const] : [],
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

function parseServerWithLogin(text: string, defaultScheme: 'http' | 'socks5'): ProxyServer {
  const [, scheme = '', loginText, address = ''] = text.trim().match(/^(\w+:\/\/)?(?:(.*)@)?(.*)$/) ?? [];
  try {
    const server = parseProxyServer(scheme + address, defaultScheme);
    if (!loginText) return server;
    const [, user = '', password = ''] = loginText.match(/^([^:]*):?(.*)$/) ?? [];
    return { ...server, login: { user: decode(user), password: decode(password) } };
  } catch {
    return NOT_UNDERSTOOD;
  }
}

/** People also write their password as it is. */
function decode(text: string): string {
  try {
    return decodeURIComponent(text);
  } catch {
    return text;
  }
}

// Here a plain name also stands for everything below it.
const withNamesBelow = (bypass: string) => bypass.replace(/(^|[,\s])\.?(?=[a-z][\w-]*\.)([^,\s]+)/gi, '$1$2,*.$2');
