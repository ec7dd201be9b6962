// How the chat accounts of a computer are called, so that no two are taken for each other.
import type { Lang } from '../../../shared/base/language';
import { HVCHAT_ACCOUNTS_LIMITS } from '../../../shared/chat/account-limits';

export type NamedAccount = { customLabel: string | null; username: string | null; displayName: string | null };
/** `privateLabel` is shown while others may look: it holds only what the user chose. */
export type AccountLabel = { label: string; privateLabel: string; monogram: string; hue: number };

const { monogramMax, hueCount } = HVCHAT_ACCOUNTS_LIMITS;
const graphemes = new Intl.Segmenter(undefined, { granularity: 'grapheme' });

const twinKey = (label: string) => label.normalize('NFKC').toLowerCase().replace(/^@+/, '');

/** Each of two that read alike gets its number. The result may again be somebody's name. */
function tellApart(labels: readonly string[], numbers: readonly string[]): string[] {
  let told = [...labels];
  for (let pass = 0; pass <= labels.length; pass++) {
    const keys = told.map(twinKey);
    const hasTwin = (key: string) => keys.indexOf(key) !== keys.lastIndexOf(key);
    if (!keys.some(hasTwin)) break;
    told = told.map((label, place) => (hasTwin(keys[place]!) ? `${label} · ${numbers[place]}` : label));
  }
  return told;
}

function monogramOf(label: string) {
  const firsts = label
    .replace(/^@/, '')
    .split(/\s+/)
    .flatMap((word) => [...graphemes.segment(word)][0]?.segment ?? []);
  const letters = firsts.filter((first) => /^[\p{L}\p{N}]/u.test(first));
  return letters.slice(0, monogramMax).join('').toUpperCase() || '?';
}

/** In the order of the list, the primary account first. */
export function hvChatAccountLabels(lang: Lang, accounts: readonly NamedAccount[]): AccountLabel[] {
  const numbers = accounts.map((_, place) => `${lang === 'en' ? 'Account' : 'Akun'} ${place + 1}`);
  const names = accounts.map(({ customLabel, username, displayName }, place) => {
    const shown = displayName?.replace(/^[@\s]+/, '').trimEnd();
    return customLabel ?? (username !== null ? `@${username}` : shown || numbers[place]!);
  });
  const labels = tellApart(names, numbers);
  const privateLabels = tellApart(
    accounts.map(({ customLabel }, place) => customLabel ?? numbers[place]!),
    numbers,
  );
  return names.map((name, place) => ({
    label: labels[place]!,
    privateLabel: privateLabels[place]!,
    monogram: monogramOf(name),
    hue: place % hueCount,
  }));
}
