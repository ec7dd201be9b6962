// The texts that the core itself shows. Ask for the language each time a text is built, so that a change of the
// setting shows at once.
import { appTexts } from './app-texts';
import { errorTexts } from './error-texts';
import { menuTexts } from './menu-texts';
import { privacyScreenTexts } from './privacy-screen-texts';
import { serviceTexts } from './service-texts';
import { createLookup } from './text-lookup';

const MAIN_DICT = { ...errorTexts, ...menuTexts, ...serviceTexts, ...appTexts, ...privacyScreenTexts };

export type TextKey = keyof typeof MAIN_DICT;

export const t = createLookup(MAIN_DICT);
