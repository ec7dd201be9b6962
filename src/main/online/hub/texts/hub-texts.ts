// The texts of the link to the hub.
import { createLookup, type TextParams } from '../../../base/texts/text-lookup';
import { linkTexts } from './link-texts';
import { pairingTexts } from './pairing-texts';

const HUB_TEXTS = { ...linkTexts, ...pairingTexts };

export type HubTextKey = keyof typeof HUB_TEXTS;
/** Kept as a key, so that a change of the language shows at once. */
export type LinkError = { readonly key: keyof typeof linkTexts; readonly params?: TextParams };

export const hubText = createLookup(HUB_TEXTS);
