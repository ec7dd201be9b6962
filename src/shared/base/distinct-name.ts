// Two computers often have one name. The later one gets a number, so that a person or an assistant can tell them apart.
import { clipCodePoints } from './cut-text';

/** Longer names are refused everywhere. */
const MAX_CHARS = 128;

/** `clip` shortens a name to the room that is left for it, of `max`. */
export function distinctName(name: string, taken: readonly string[], clip = clipCodePoints, max = MAX_CHARS): string {
  for (let number = 1; ; number++) {
    const ending = number === 1 ? '' : ` (${number})`;
    const wanted = clip(name, max - ending.length) + ending;
    if (!taken.includes(wanted)) return wanted;
  }
}
