// Tells from the notification of a chat service whether somebody calls, and who.
import type { CallKind } from '../../../../shared/sharing/call-contract';
import { normalizeCallerName } from '../../../../shared/sharing/call-contract';

/**
 * Sorts a notification into incoming call, missed call or neither, by comparing its whole body and
 * then its whole title with fixed phrases. The service type picks a family of phrases and brand
 * names; the field that did not hold the phrase is then searched for the caller. Names pass
 * through the same normalizing and are refused if they are a brand or the user's own name for the
 * service. Text from dialogs is judged more strictly, since there any word about calls rules a
 * name out.
 */
export type CallNotification = {
  readonly class: 'incoming' | 'missed' | 'none';
  readonly kind: Exclude<CallKind, 'unknown'> | null;
  readonly caller: string | null;
};
/**
 * Phrases under "unknown" tell of a call but not whether it is voice or video; findPhrase turns
 * that kind into null.
 */
type Phrases = Partial<Record<CallKind, readonly string[]>>;
type Family = {
  /** The service's own names are nobody's. */
  readonly brands: readonly string[];
  /** Whole texts in lower case. */
  readonly incoming: Phrases;
  readonly missed: Phrases;
};

/**
 * A phrase must stand here exactly as norm would return it, in lower case, or it can never match.
 * "satisfies" checks the shape but keeps the keys known to the compiler for the lookups below.
 */
const FAMILIES = {
  whatsapp: {
    brands: ['whatsapp', 'whatsapp business'],
    incoming: {
      voice: [
        'incoming voice call',
        'incoming group voice call',
        'panggilan suara masuk',
        'panggilan suara grup masuk',
      ],
      video: [
        'incoming video call',
        'incoming group video call',
        'panggilan video masuk',
        'panggilan video grup masuk',
      ],
    },
    missed: {
      voice: [
        'missed voice call',
        'missed group voice call',
        'panggilan suara tak terjawab',
        'panggilan suara grup tak terjawab',
        'panggilan suara tidak terjawab',
      ],
      video: [
        'missed video call',
        'missed group video call',
        'panggilan video tak terjawab',
        'panggilan video grup tak terjawab',
        'panggilan video tidak terjawab',
      ],
    },
  },
  telegram: {
    brands: ['telegram'],
    incoming: {
      unknown: ['incoming call', 'panggilan masuk'],
      voice: ['incoming voice call', 'panggilan suara masuk'],
      video: ['incoming video call', 'panggilan video masuk'],
    },
    missed: { unknown: ['missed call', 'panggilan tak terjawab', 'panggilan tidak terjawab'] },
  },
  meta: {
    brands: ['messenger', 'facebook', 'instagram'],
    incoming: {
      unknown: ['is calling you', 'sedang menelepon anda'],
      voice: ['is voice calling you'],
      video: ['is video calling you'],
    },
    missed: {
      unknown: ['missed call', 'panggilan tak terjawab', 'panggilan tidak terjawab'],
      voice: ['missed audio call'],
      video: ['missed video call'],
    },
  },
  discord: {
    brands: ['discord'],
    incoming: { unknown: ['incoming call', 'panggilan masuk'] },
    missed: { unknown: ['missed call', 'panggilan tak terjawab'] },
  },
} satisfies Record<string, Family>;

/**
 * Several service types share one family, so an edit to its phrases reaches all of them. A type
 * without an entry never yields a call.
 */
const FAMILY_OF = new Map<string, Family>([
  ['whatsapp', FAMILIES.whatsapp],
  ['whatsapp-business', FAMILIES.whatsapp],
  ['telegram', FAMILIES.telegram],
  ['telegram-a', FAMILIES.telegram],
  ['messenger', FAMILIES.meta],
  ['facebook', FAMILIES.meta],
  ['instagram', FAMILIES.meta],
  ['discord', FAMILIES.discord],
]);

const NO_CALL: CallNotification = Object.freeze({ class: 'none', kind: null, caller: null });
/**
 * Cuts spaces, punctuation, symbols and digits at the end only: "whatsapp (2)" becomes "whatsapp".
 */
const TRAILING_MARKS = /[\s\p{P}\p{S}\p{Nd}]+$/u;
/**
 * Looser than the phrases, as it matches anywhere in the text. The price is that a contact called
 * "Call Center" is also taken for a heading.
 */
const WORDS_OF_CALLS = /\b(?:voice|video|audio|group)?\s*call\b|\bpanggilan\b|\bmenelepon\b|\bcalling\b/i;

/** The form in which phrases are compared. A text with a telephone number is empty. */
const norm = (text: unknown) => normalizeCallerName(text)?.toLowerCase() ?? '';

/** "WhatsApp (2)" is as little a caller as "WhatsApp". */
function isBrandLike(caller: string, brands: readonly string[]): boolean {
  const name = caller.toLowerCase();
  // The uncut name is tried first: a service that the user calls "Kerja 2" would no longer match
  // once its digit is gone.
  return brands.includes(name) || brands.includes(name.replace(TRAILING_MARKS, ''));
}

/**
 * The text must equal a phrase, not just contain it: "Incoming voice call from Ana" finds nothing.
 * Incoming phrases are tried before missed ones.
 */
function findPhrase(family: Family, text: string): Pick<CallNotification, 'class' | 'kind'> | null {
  for (const found of ['incoming', 'missed'] as const) {
    for (const [kind, phrases] of Object.entries(family[found]) as Array<[CallKind, readonly string[]]>) {
      if (phrases.includes(text)) return { class: found, kind: kind === 'unknown' ? null : kind };
    }
  }
  return null;
}

/** `ownName` is what the user calls the service. */
export function matchCallNotification(
  serviceType: string,
  { title, body }: { readonly title: string; readonly body: string },
  ownName = '',
): CallNotification {
  const family = FAMILY_OF.get(serviceType);
  if (!family) return NO_CALL;
  // Null if the text is no usable name, is a telephone number, or names the service rather than a
  // person.
  const callerIn = (text: string) => {
    const caller = normalizeCallerName(text);
    const own = norm(ownName);
    return caller === null || isBrandLike(caller, own ? [...family.brands, own] : family.brands) ? null : caller;
  };
  // Usual form: title "Ana" and body "Incoming voice call" give an incoming voice call from Ana.
  const inBody = findPhrase(family, norm(body));
  if (inBody) return { ...inBody, caller: callerIn(title) };
  const inTitle = findPhrase(family, norm(title));
  // Reversed form: title "Incoming call" and body "Ana\nTelegram" give Ana, because only the first
  // line of the body can be the name.
  return inTitle ? { ...inTitle, caller: callerIn(body.split('\n', 1)[0]!) } : NO_CALL;
}

/** A dialog's heading is easily taken for a name. */
export const looksLikeCallPhrase = (serviceType: string, text: string) =>
  matchCallNotification(serviceType, { title: text, body: '' }).class !== 'none' || WORDS_OF_CALLS.test(text);

/**
 * Covers the two families whose dialogs are searched; names from any other dialog would not be
 * checked against their brand.
 */
const BRANDS_IN_DIALOGS = [...FAMILIES.whatsapp.brands, ...FAMILIES.telegram.brands];

/** The caller whom a dialog names, if that is one. */
export function callerInDialog(raw: string | null, service: { type: string; name: string }): string | null {
  const caller = normalizeCallerName(raw);
  if (caller === null || looksLikeCallPhrase(service.type, caller)) return null;
  // Without regard to case, so "KERJA" is refused when the service is called "Kerja".
  return [...BRANDS_IN_DIALOGS, service.name.trim().toLowerCase()].includes(caller.toLowerCase()) ? null : caller;
}
