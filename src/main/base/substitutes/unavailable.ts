// How a missing feature refuses.
import { CoreError } from '../../../shared/base/core-error';
import type { Lang } from '../../../shared/base/language';

const ANY_FEATURE: Readonly<Record<Lang, string>> = {
  id: 'Fitur ini belum tersedia di versi aplikasi ini.',
  en: 'This feature is not available in this version of the app.',
};

export const refuseWith =
  (lang: () => Lang, words = ANY_FEATURE) =>
  (): Promise<never> =>
    Promise.reject(new CoreError('not_implemented', words[lang()]));
