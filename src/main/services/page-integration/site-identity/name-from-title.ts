// Finds a site's name in a page title such as "(3) Inbox - Acme Mail".
import { normalizeName } from '../../../../shared/base/names';

const MAX_AUTO_NAME_CHARS = 60;
const MAX_SITE_SEGMENT_CHARS = 40;

const COUNTERS_BEFORE = /^(?:[^\p{L}\p{N}_]{0,4}(?:\(\d[\d.,]*\+?\)|\[\d[\d.,]*\+?\])\s*){1,2}/u;
const MARKS_BEFORE = /^[•●*·\s]+/;
const COUNTER_AFTER = /\s+(?:\(\d[\d.,]*\+?\)|\[\d[\d.,]*\+?\])$/;
const SEPARATOR = /\s[|\-–—·•:»]\s/;
const INVITATION = /^(?:sign ?in|log ?in|masuk|welcome|selamat datang)(?:\s(?:to|ke|di))?\s/i;
const LOOSE_END = /[\s\-–—|·•:,]+$/;

/** Titles that say what the page is, but not whose. */
const GENERIC = new Set([
  ...['home', 'beranda', 'dashboard', 'dasbor', 'index', 'inbox', 'kotak masuk', 'welcome', 'selamat datang'],
  ...['login', 'log in', 'sign in', 'signin', 'masuk', 'untitled', 'tanpa judul', 'new tab', 'tab baru'],
  ...['loading', 'memuat', 'redirecting', 'please wait', 'mohon tunggu', 'just a moment'],
  ...['error', 'not found', '404', '404 not found', '403 forbidden', 'access denied', '500 internal server error'],
  ...['502 bad gateway', '503 service unavailable', '503 service temporarily unavailable', '504 gateway time-out'],
]);
const isGeneric = (text: string) => GENERIC.has(text.toLowerCase().replace(/[.…!\s]+$/, ''));

/** A title that only repeats where the page is. */
function isUrlLike(text: string, pageAddress: string): boolean {
  if (/^[a-z][a-z\d+.-]*:\/\//i.test(text) || /^\d{1,3}(?:\.\d{1,3}){3}(?::\d+)?(?:\/\S*)?$/.test(text)) return true;
  const { host, hostname } = new URL(pageAddress);
  const start = text.toLowerCase().split('/', 1)[0];
  return start === host || start === hostname;
}

export function nameFromTitle(title: string, pageAddress: string): string | null {
  const text = normalizeName(title).replace(COUNTERS_BEFORE, '').replace(MARKS_BEFORE, '').replace(COUNTER_AFTER, '');
  if (text === '' || isUrlLike(text, pageAddress)) return null;

  const parts = text.split(SEPARATOR).flatMap((part) => part.trim() || []);
  const last = parts.at(-1) ?? '';
  const length = [...last].length;
  const isSite = parts.length > 1 && length >= 2 && length <= MAX_SITE_SEGMENT_CHARS && !isGeneric(last); // most put it there
  const part = isSite ? last : (parts.find((candidate) => !isGeneric(candidate)) ?? '');

  const name = [...part.replace(INVITATION, '')].slice(0, MAX_AUTO_NAME_CHARS).join('').replace(LOOSE_END, '');
  return name === '' || isGeneric(name) || isUrlLike(name, pageAddress) ? null : name;
}
