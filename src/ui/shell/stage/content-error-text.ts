// What the user reads when a page could not be opened.
import type { ServiceLoadError } from '../../../shared/services/runtime-state';
import type { Dictionary } from '../../texts/id/dictionary';
import type { Translator } from '../../texts/translator';

/** What answers there does not speak https. */
export const hasNoHttps = ({ code }: ServiceLoadError) => code === 'ERR_SSL_PROTOCOL_ERROR';

export function contentErrorText({ t }: Translator<Dictionary>, error: ServiceLoadError, name: string) {
  const what = hasNoHttps(error) ? 'noHttps' : error.kind;
  return { title: t(`content.errors.${what}.title`), body: t(`content.errors.${what}.body`, { name }) };
}
