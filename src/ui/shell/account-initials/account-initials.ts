// Several accounts of one kind of service have the same icon. Initials and a colour tell them apart.
import type { PublicCatalogEntry } from '../../../shared/services/catalog';
import type { ServiceInstance } from '../../../shared/services/service';
import { contrastRatio } from '../../logic/formatters/color';
import type { AppState } from '../../state/store/app-state';

export type AccountInitials = { readonly text: string; readonly color: string; readonly ink: string };

type Account = Pick<ServiceInstance, 'id' | 'type' | 'name'> & Partial<Pick<ServiceInstance, 'iconDataUrl'>>;
type Kind = Pick<PublicCatalogEntry, 'id' | 'name'>;

/** Services added by address look alike only until each has an icon of its own. */
const looksAlike = ({ type, iconDataUrl }: Account) => type !== 'custom' || !iconDataUrl;

const COLORS = [
  '#7c3aed',
  '#0369a1',
  '#be185d',
  '#15803d',
  '#c2410c',
  '#4f46e5',
  '#0f766e',
  '#a16207',
  '#c026d3',
  '#facc15',
] as const;
const LIGHT_INK = '#ffffff';
const DARK_INK = '#16161d';
const MIN_CONTRAST = 3;

const wordsOf = (text: string) => text.split(/[^\p{L}\p{M}\p{N}]+/u).filter((word) => word !== '');
const isNumber = (text: string) => /^\p{Nd}+$/u.test(text);
const firstCharacters = (word: string, count: number) => [...word].slice(0, count).join('').toUpperCase();

/** "WhatsApp Toko Sari" is about "Toko Sari"; "WhatsApp" has nothing of its own. */
function ownWords(name: string, typeName: string): string[] {
  const typeWords = wordsOf(typeName.toLowerCase());
  return wordsOf(name).filter((word) => !typeWords.includes(word.toLowerCase()));
}

function initialsOf(name: string, typeName: string): string {
  const own = ownWords(name, typeName);
  const [first, second] = own.length > 0 ? own : wordsOf(name);
  if (first === undefined) return '?';
  if (isNumber(first)) return firstCharacters(first, 2);
  return firstCharacters(first, 1) + firstCharacters(second ?? '', 1);
}

function firstFreeNumber(from: number, taken: ReadonlySet<string>): string {
  let number = from;
  while (taken.has(String(number))) number++;
  return String(number);
}

const repeatedIn = (texts: readonly string[]) => new Set(texts.filter((text, place) => texts.indexOf(text) !== place));

/** "Telegram 1", "Telegram 2" and "Telegram": the last one is the third. */
function numberBareNames(texts: string[], names: readonly string[], typeName: string) {
  if (!texts.some(isNumber)) return;
  for (const [place, name] of names.entries()) {
    if (!isNumber(texts[place]!) && ownWords(name, typeName).length === 0) {
      texts[place] = firstFreeNumber(1, new Set(texts));
    }
  }
}

function distinctTexts(names: readonly string[], typeName: string): string[] {
  const texts = names.map((name) => initialsOf(name, typeName));
  numberBareNames(texts, names, typeName);

  const equal = repeatedIn(texts);
  const longer = texts.map((text, place) => {
    const own = firstCharacters(ownWords(names[place]!, typeName)[0] ?? '', 2);
    return equal.has(text) && [...own].length === 2 ? own : text;
  });

  const stillEqual = repeatedIn(longer);
  const taken = new Set(longer.filter((text) => !stillEqual.has(text)));
  return longer.map((text, place) => {
    if (!stillEqual.has(text)) return text;
    const number = firstFreeNumber(place + 1, taken);
    taken.add(number);
    return number;
  });
}

function hashOf(text: string): number {
  let hash = 0;
  for (const character of text) hash = (hash * 31 + character.charCodeAt(0)) >>> 0;
  return hash;
}

/** The id decides, so that an account keeps its colour; a colour comes twice only when all are in use. */
function chooseColor(id: string, taken: readonly string[]): string {
  const free = COLORS.filter((color) => !taken.includes(color));
  const choice = free.length > 0 ? free : COLORS;
  const wanted = COLORS[hashOf(id) % COLORS.length]!;
  return choice.includes(wanted) ? wanted : choice[hashOf(id) % choice.length]!;
}

/** By the id of the service. A service that is the only one of its kind has none. */
export function accountInitialsMap(services: readonly Account[], catalog: readonly Kind[]) {
  const types = new Set(services.map(({ type }) => type));
  const initials = new Map<string, AccountInitials>();
  for (const type of types) {
    const accounts = services.filter((service) => service.type === type && looksAlike(service));
    if (accounts.length < 2) continue;
    const typeName = catalog.find(({ id }) => id === type)?.name ?? type;
    const texts = distinctTexts(
      accounts.map(({ name }) => name),
      typeName,
    );
    const colors: string[] = [];
    for (const [place, { id }] of accounts.entries()) {
      const color = chooseColor(id, colors);
      colors.push(color);
      const ink = contrastRatio(LIGHT_INK, color) >= MIN_CONTRAST ? LIGHT_INK : DARK_INK;
      initials.set(id, { text: texts[place]!, color, ink });
    }
  }
  return initials;
}

// Every badge on the page reads the same answer until one of the two lists is replaced.
let lastAsked: Pick<AppState, 'services' | 'catalog'> | undefined;
let lastAnswer: ReadonlyMap<string, AccountInitials> = new Map();

export function selectAccountInitials({ services, catalog }: Pick<AppState, 'services' | 'catalog'>, id: string) {
  if (lastAsked?.services !== services || lastAsked.catalog !== catalog) {
    lastAsked = { services, catalog };
    lastAnswer = accountInitialsMap(services, catalog);
  }
  return lastAnswer.get(id);
}
