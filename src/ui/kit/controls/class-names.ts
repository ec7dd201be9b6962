// Joins class names; of two that set the same thing, the later one wins. The style sheet has an order of its own, so the
// earlier one has to go.
import { type ClassValue, clsx } from 'clsx';

/** What a class sets. The first pattern that fits counts; a class that fits none always stays. */
const EFFECTS: ReadonlyArray<[pattern: RegExp, sets: string]> = [
  [/^(?:block|inline|inline-block|flex|inline-flex|grid|inline-grid|contents|hidden)$/, 'display'],
  [/^(?:static|fixed|absolute|relative|sticky)$/, 'position'],
  [/^sr-only$/, 'position width height pt pr pb pl mt mr mb ml'],
  [/^size-/, 'width height'],
  [/^w-/, 'width'],
  [/^h-/, 'height'],
  [/^((?:min|max)-[wh])-/, '$1'],
  [/^-?([pm])-/, '$1t $1r $1b $1l'],
  [/^-?([pm])x-/, '$1r $1l'],
  [/^-?([pm])y-/, '$1t $1b'],
  [/^-?([pm][trbl])-/, '$1'],
  [/^-?inset-x-/, 'left right'],
  [/^-?inset-y-/, 'top bottom'],
  [/^-?inset-/, 'top right bottom left'],
  [/^-?(top|right|bottom|left|z|translate-x|translate-y|translate|scale|rotate)-/, '$1'],
  [/^(gap-[xy])-/, '$1'],
  [/^gap-/, 'gap-x gap-y'],
  [/^(shrink|grow)(?:-|$)/, '$1'],
  [/^flex-(?:\d|auto|none|initial)/, 'shrink grow'],
  [/^(justify|items|self|leading|tracking|opacity|animate|duration|cursor|pointer-events|grid-cols)-/, '$1'],
  [/^font-(?:sans|mono)$/, 'font-family'],
  [/^font-/, 'font-weight'],
  [/^text-(?:left|center|right)$/, 'text-align'],
  [/^text-(?:pretty|balance|wrap|nowrap)$/, 'text-wrap'],
  // The sizes of the theme bring their line height.
  [/^text-(?:micro|caption|body-sm|body|subtitle|title|headline|display|\[[\d.]+(?:px|em)\])$/, 'font-size leading'],
  [/^text-/, 'color'],
  [/^bg-(?!linear|radial|clip)/, 'background'],
  [/^rounded(?!-[trbl]{1,2}-)/, 'radius'],
  [/^shadow-/, 'shadow'],
  [/^border(?:$|-\d|-\[[\d.]+px\])/, 'border-width'],
  [/^border-(?:solid|dashed|dotted)$/, 'border-style'],
  [/^border-(?![trblxy](?:$|-))/, 'border-color'],
];

/** "hover:" or "[&_svg]:" before a class limits where it holds. */
function splitVariants(name: string): [variants: string, utility: string] {
  let depth = 0;
  for (let place = name.length - 1; place >= 0; place--) {
    const character = name[place];
    if (character === ']' || character === ')') depth++;
    else if (character === '[' || character === '(') depth--;
    else if (character === ':' && depth === 0) return [name.slice(0, place), name.slice(place + 1)];
  }
  return ['', name];
}

function effectsOf(name: string): string[] {
  const [variants, utility] = splitVariants(name);
  const effect = EFFECTS.find(([pattern]) => pattern.test(utility));
  if (!effect) return [];
  const [pattern, sets] = effect;
  const kind = pattern.exec(utility)?.[1] ?? '';
  const scope = utility.endsWith('!') ? `${variants}!` : variants;
  return sets.split(' ').map((property) => `${scope} ${property.replace('$1', kind)}`);
}

function withoutOverridden(classes: string): string {
  const isSet = new Set<string>();
  const kept: string[] = [];
  for (const name of classes.split(' ').reverse()) {
    const effects = effectsOf(name);
    if (effects.length > 0 && effects.every((effect) => isSet.has(effect))) continue;
    for (const effect of effects) isSet.add(effect);
    kept.push(name);
  }
  return kept.reverse().join(' ');
}

// The same few hundred combinations come again with every drawing.
const known = new Map<string, string>();
const MAX_KNOWN = 2_000;

export function cn(...classes: ClassValue[]): string {
  const joined = clsx(classes);
  let merged = known.get(joined);
  if (merged === undefined) {
    if (known.size >= MAX_KNOWN) known.clear();
    merged = withoutOverridden(joined);
    known.set(joined, merged);
  }
  return merged;
}
