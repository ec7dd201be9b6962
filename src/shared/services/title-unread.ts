// Reads the number of unread messages from a page title such as "(3) Inbox".
import type { TitleUnreadStrategy, UnreadStrategy } from './catalog';
import type { ServiceInstance } from './service';
import { checkRegex, MAX_REGEX_CHARS, UNREAD_TITLE_MAX_CHARS } from './unread-pattern';

export const MAX_UNREAD = 1_000_000;
const MAX_REMEMBERED_VERDICTS = 64;

export const clampUnread = (count: number) =>
  Number.isFinite(count) && count > 0 ? Math.min(Math.floor(count), MAX_UNREAD) : 0;

// Titles change all the time and patterns hardly ever, so each pattern is checked once.
const safeByPattern = new Map<string, boolean>();

function unreadPatternSafe(pattern: string): boolean {
  if (pattern === '' || pattern.length > MAX_REGEX_CHARS) return false;
  const known = safeByPattern.get(pattern);
  if (known !== undefined) return known;
  const isSafe = checkRegex(pattern) === null;
  if (safeByPattern.size >= MAX_REMEMBERED_VERDICTS) safeByPattern.delete(safeByPattern.keys().next().value!);
  safeByPattern.set(pattern, isSafe);
  return isSafe;
}

function compile({ pattern, flags = '' }: TitleUnreadStrategy): RegExp | null {
  if (!unreadPatternSafe(pattern)) return null;
  try {
    return new RegExp(pattern, flags.replace(/[^imsu]/g, ''));
  } catch {
    return null; // valid without its flags only
  }
}

/** 0 when the title holds no count or the pattern cannot be used. */
export function unreadFromTitle(title: string, strategy: TitleUnreadStrategy): number {
  const match = compile(strategy)?.exec(title.slice(0, UNREAD_TITLE_MAX_CHARS));
  if (!match) return 0;
  const [whole, ...groups] = match;
  for (const candidate of [...groups, whole]) {
    const digits = candidate?.match(/\d[\d.,\s]*/)?.[0].replace(/\D/g, ''); // "1.234" and "1,234" are thousands
    if (digits) return clampUnread(Number(digits));
  }
  return 0;
}

/** A custom service may read its count with a pattern of its own. */
export function effectiveUnreadStrategy(
  service: Pick<ServiceInstance, 'type' | 'customUnreadRegex'>,
  catalogStrategy: UnreadStrategy,
): UnreadStrategy {
  const pattern = service.type === 'custom' ? service.customUnreadRegex : null;
  return pattern && unreadPatternSafe(pattern) ? { kind: 'title', pattern } : catalogStrategy;
}
