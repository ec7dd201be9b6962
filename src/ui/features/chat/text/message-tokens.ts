// Finds the links and mentions in a message.
import { HVCHAT_LIMITS } from '../../../../shared/chat/chat-limits';

export type MessageToken =
  | { readonly t: 'text'; readonly v: string }
  | { readonly t: 'link'; readonly v: string; readonly href: string }
  | { readonly t: 'mention'; readonly v: string; readonly accountId: string };

/** Account ids by username in lower case: only of those whom the message mentions. */
export type MentionMap = ReadonlyMap<string, string>;

const LINK_MAX_CHARS = 2_048;
/**
 * A link ends at white space, quotes, angle brackets and characters that turn the writing
 * direction, so these cannot hide in an address.
 */
const LINK_PATTERN = /\b(?:https?:\/\/|www\.)[^\s<>"'`\p{Bidi_Control}]+/giu;
/**
 * Names have 3 to 30 characters. The "@" must open the text or follow a space or opening bracket,
 * which leaves out mail addresses.
 */
const MENTION_PATTERN = /(?<=^|[\s([{])@([A-Za-z_][A-Za-z0-9_]{2,29})\b/g;
const TRAILING_PUNCTUATION = '.,;:!?\'"»”’';

const countOf = (text: string, char: string) => text.split(char).length - 1;

/** The end of a sentence is not part of its link. */
function trimLinkEnd(candidate: string): string {
  let end = candidate.length;
  // Closing brackets beyond the opening ones. "b_(c))," has one too many: the comma and one
  // bracket go, then the surplus is 0 and "b_(c)" stays.
  let surplus = countOf(candidate, ')') - countOf(candidate, '(');
  for (; end > 0; end--) {
    const last = candidate[end - 1]!;
    if (TRAILING_PUNCTUATION.includes(last)) continue;
    if (last !== ')' || surplus <= 0) break;
    surplus--;
  }
  return candidate.slice(0, end);
}

/** Null for what must not open, such as an address that pretends to lie before its "@". */
function safeLinkHref(link: string): string | null {
  // An address without a scheme opens over https.
  const address = /^www\./i.test(link) ? `https://${link}` : link;
  if (!URL.canParse(address)) return null;
  const { protocol, username, password, href } = new URL(address);
  return /^https?:$/.test(protocol) && username === '' && password === '' ? href : null;
}

export function tokenizeMessageText(text: string, mentions: MentionMap = new Map()): MessageToken[] {
  const tokens: MessageToken[] = [];

  function addText(v: string) {
    const last = tokens.at(-1);
    if (v === '') return;
    // Joins neighbouring text, so two text tokens never follow each other.
    if (last?.t === 'text') tokens[tokens.length - 1] = { t: 'text', v: last.v + v };
    else tokens.push({ t: 'text', v });
  }

  function addWithMentions(part: string) {
    let from = 0;
    for (const { 0: v, 1: name, index } of mentions.size > 0 ? part.matchAll(MENTION_PATTERN) : []) {
      const accountId = mentions.get(name!.toLowerCase());
      // An unknown name leaves "from" where it is, so it goes out with the text around it.
      if (accountId === undefined) continue;
      addText(part.slice(from, index));
      tokens.push({ t: 'mention', v, accountId });
      from = index + v.length;
    }
    addText(part.slice(from));
  }

  // Only this much is searched; the rest is added as plain text at the end, so the tokens joined
  // are still the whole text.
  const scanned = text.slice(0, HVCHAT_LIMITS.textMax);
  let from = 0;
  for (const { 0: candidate, index } of scanned.matchAll(LINK_PATTERN)) {
    const link = candidate.length > LINK_MAX_CHARS ? '' : trimLinkEnd(candidate);
    const href = safeLinkHref(link);
    if (href === null) continue;
    addWithMentions(scanned.slice(from, index));
    tokens.push({ t: 'link', v: link, href });
    // Counts the trimmed link: the punctuation cut off opens the next stretch of text.
    from = index + link.length;
  }
  addWithMentions(scanned.slice(from));
  addText(text.slice(scanned.length));
  return tokens;
}
