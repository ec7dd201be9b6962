// What the dialog says about an entry of the catalog.
import type { PublicCatalogEntry } from '../../../shared/services/catalog';
import { serviceUnreadOnly } from '../../logic/formatters/capabilities';
import type { Dictionary } from '../../texts/id/dictionary';
import type { Translator } from '../../texts/translator';
import { CUSTOM_ENTRY_ID } from './catalog-search';

/**
 * Turns a catalog entry into the texts and capabilities that the dialog shows. The custom entry is
 * told apart by its id alone, and its description comes from the dictionary instead of the
 * catalog.
 */
type AppTranslator = Translator<Dictionary>;

export const isCustomEntry = ({ id }: Pick<PublicCatalogEntry, 'id'>) => id === CUSTOM_ENTRY_ID;

/**
 * Looks up the catalog's description by the current language, so an entry needs one for each
 * language of the translator.
 */
export const entryDescription = ({ t, lang }: AppTranslator, entry: PublicCatalogEntry) =>
  isCustomEntry(entry) ? t('addService.urlHelpCustom') : entry.description[lang];

/** What the assistant could do in it. */
export const assistantCapabilities = ({ capabilities }: PublicCatalogEntry) =>
  capabilities.filter((capability) => capability === 'message.send' || capability === 'conversation.read');

/**
 * For entries where assistantCapabilities finds nothing: tells those limited to unread counts from
 * the rest.
 */
export const assistantSupport = ({ t }: AppTranslator, entry: PublicCatalogEntry) =>
  t(serviceUnreadOnly(entry) ? 'addService.aiBasic' : 'addService.aiNotCapable');
