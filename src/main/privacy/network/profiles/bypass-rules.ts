// The rules that name the addresses which a profile leaves alone.
import { clipCodePoints } from '../../../../shared/base/cut-text';
import { MAX_BYPASS_RULES } from '../../../../shared/privacy/network-profile';
import { MAX_HOST_CHARS, parseIp, parsePrefix, validPort } from './address-forms';
import { ProfileValidationError } from './profile-validation-error';

const HOST_PATTERN = /^\.?[a-z0-9_*-]+(?:\.[a-z0-9_*-]+)*$/;
const SHOWN_CHARS = 80;

/** A rule that was normalised normalises to itself. */
export function normalizeBypassRule(given: string): string {
  // Lowered before parsing, since HOST_PATTERN knows no capitals.
  const rule = given.trim().toLowerCase();
  const parsed = rule.length <= MAX_HOST_CHARS ? parseRule(rule) : null;
  // Quotes what was typed, in its own case but cut short.
  if (!parsed) throw new ProfileValidationError('val.bypass', { entry: clipCodePoints(given.trim(), SHOWN_CHARS) });
  if (parsed.matchesEverything) throw new ProfileValidationError('val.bypassAll', { entry: rule });
  return parsed.text;
}

export function normalizeBypassRules(given: readonly string[]): string[] {
  const rules = given.filter((rule) => rule.trim() !== '');
  if (rules.length > MAX_BYPASS_RULES) throw new ProfileValidationError('val.bypassTooMany');
  // Duplicates go after the count was checked: "*.LAN" and "*.lan" count as two rules and leave
  // one.
  return [...new Set(rules.map(normalizeBypassRule))];
}

/**
 * Null means that this is no rule. The order of the attempts matters, as each takes what the
 * earlier ones left.
 */
function parseRule(rule: string): { text: string; matchesEverything?: boolean } | null {
  if (rule === '<local>') return { text: rule };
  const prefix = rule.includes('/') ? parsePrefix(rule) : null;
  if (prefix) return { text: prefix.text, matchesEverything: prefix.bits === 0 };

  const scheme = /^https?:\/\//.exec(rule)?.[0] ?? '';
  const rest = rule.slice(scheme.length);
  // Before the split at the port, because a bare "::1" is full of colons.
  const alone = parseIp(rest);
  if (alone) return { text: scheme + alone.canonical };

  // The port keeps its colon, so it can be appended as it is.
  const [, inBrackets, host = '', port = ''] = /^(?:\[([^\]]*)\]|([^:]+))(:\d{1,5})?$/.exec(rest) ?? [];
  if (port !== '' && !validPort(Number(port.slice(1)))) return null;
  if (inBrackets !== undefined) {
    const ip = parseIp(inBrackets);
    return ip?.family === 6 ? { text: `${scheme}[${ip.canonical}]${port}` } : null;
  }
  // "*", "*.*" and "*:80" would exempt every host and are reported as such; "*.lan" is fine.
  return HOST_PATTERN.test(host) ? { text: rule, matchesEverything: /^[.*]+$/.test(host) } : null;
}
