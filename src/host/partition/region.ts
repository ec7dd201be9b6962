// Where a partition's pages and workers believe they are.
import type { Region } from '../api';
import type { Target } from '../browser/target';

export const OWN_REGION: Region = Object.freeze({ timeZone: null, languages: [] });

export const isOwnRegion = ({ timeZone, languages }: Region) => timeZone === null && languages.length === 0;

/** As the browser does it for pages. */
export const weighLanguages = (languages: readonly string[]) =>
  languages.map((tag, at) => (at === 0 ? tag : `${tag};q=${Math.max(1, 10 - at) / 10}`)).join();

/**
 * Both settings hold for the target's whole process, but belong to the target that made them first: the others' are
 * refused, and they end with it. So all are told, and told again when one has gone.
 */
export function tellRegion(target: Target, { timeZone, languages: [locale] }: Region) {
  target.send('Emulation.setTimezoneOverride', { timezoneId: timeZone ?? '' });
  target.send('Emulation.setLocaleOverride', { locale });
}
