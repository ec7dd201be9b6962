// The languages in which a site can be asked to answer: those on offer, and the check of a list that was typed.
import { normalizeAcceptLanguage } from '../../../shared/services/accept-language';

/** Each is named in its own language, whatever the page speaks. */
export const ACCEPT_LANGUAGE_PRESETS: ReadonlyArray<{ value: string; label: string }> = [
  { value: 'id-ID,id;q=0.9,en;q=0.8', label: 'Bahasa Indonesia' },
  { value: 'en-US,en;q=0.9', label: 'English (US)' },
  { value: 'en-GB,en;q=0.9', label: 'English (UK)' },
  { value: 'ms-MY,ms;q=0.9,en;q=0.8', label: 'Bahasa Melayu' },
  { value: 'th-TH,th;q=0.9,en;q=0.8', label: 'ไทย' },
  { value: 'vi-VN,vi;q=0.9,en;q=0.8', label: 'Tiếng Việt' },
  { value: 'fil-PH,fil;q=0.9,en;q=0.8', label: 'Filipino' },
  { value: 'zh-CN,zh;q=0.9,en;q=0.8', label: '中文 (简体)' },
  { value: 'ja-JP,ja;q=0.9,en;q=0.8', label: '日本語' },
  { value: 'ko-KR,ko;q=0.9,en;q=0.8', label: '한국어' },
  { value: 'ar-SA,ar;q=0.9,en;q=0.8', label: 'العربية' },
  { value: 'hi-IN,hi;q=0.9,en;q=0.8', label: 'हिन्दी' },
  { value: 'de-DE,de;q=0.9,en;q=0.8', label: 'Deutsch' },
  { value: 'fr-FR,fr;q=0.9,en;q=0.8', label: 'Français' },
  { value: 'es-ES,es;q=0.9,en;q=0.8', label: 'Español' },
  { value: 'pt-BR,pt;q=0.9,en;q=0.8', label: 'Português (Brasil)' },
  { value: 'ru-RU,ru;q=0.9,en;q=0.8', label: 'Русский' },
];

const MAX_CHARS = 128;
const LANGUAGE_RANGE = /^(\*|[A-Za-z]{1,8}(-[A-Za-z\d]{1,8})*)(;q=(0(\.\d{0,3})?|1(\.0{0,3})?))?$/;

/** Null for a list that is in order. */
export function checkAcceptLanguage(text: string): 'tooLong' | 'invalid' | null {
  const list = text.trim();
  if (list.length > MAX_CHARS) return 'tooLong';
  const isWellFormed = list.split(',').every((range) => LANGUAGE_RANGE.test(range.trim()));
  // The core would store a list of too many languages, and then send none of them.
  return isWellFormed && normalizeAcceptLanguage(list) !== null ? null : 'invalid';
}
