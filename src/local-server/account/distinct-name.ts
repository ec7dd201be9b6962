// Two computers often have one name. The later one gets a number, so that a person or an assistant can tell them apart.
import { clipCodePoints } from '../../shared/base/cut-text';

/** Longer names are refused everywhere. */
const MAX_CHARS = 128;

export function distinctName(name: string, taken: readonly string[]): string {
  for (let number = 1; ; number++) {
    const ending = number === 1 ? '' : ` (${number})`;
    const wanted = clipCodePoints(name, MAX_CHARS - ending.length) + ending;
    if (!taken.includes(wanted)) return wanted;
  }
}
