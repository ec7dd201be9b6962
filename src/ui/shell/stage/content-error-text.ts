// What the user reads when a page could not be opened.
import type { ServiceLoadError } from '../../../shared/services/runtime-state';
import type { Dictionary } from '../../texts/id/dictionary';
import type { Translator } from '../../texts/translator';

export const contentErrorText = ({ t }: Translator<Dictionary>, { kind }: ServiceLoadError, name: string) => ({
  title: t(`content.errors.${kind}.title`),
  body: t(`content.errors.${kind}.body`, { name }),
});
