// The texts of the picker, in the language that the core has put into the page's address.
import type { Lang } from '../../../shared/base/language';
import { screenShare as en } from '../../texts/en/screen-share';
import { screenShare as id } from '../../texts/id/screen-share';
import { createTranslator } from '../../texts/translator';

export const pickerLang: Lang = new URLSearchParams(location.search).get('lang') === 'en' ? 'en' : 'id';
export const { t } = createTranslator(pickerLang, (pickerLang === 'en' ? en : id).picker);
