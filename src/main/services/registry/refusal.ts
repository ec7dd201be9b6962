// Refuses a request with an error that the user reads in the language of the moment.
import { CoreError } from '../../../shared/base/core-error';
import type { Lang } from '../../../shared/base/language';
import type { TextParams } from '../../base/texts/text-lookup';
import { type TextKey, t } from '../../base/texts/texts';

export type Refuse = (code: string, text: TextKey, params?: TextParams) => never;

export const createRefusal =
  (lang: () => Lang): Refuse =>
  (code, text, params) => {
    throw new CoreError(code, t(lang(), text, params));
  };
