// The one-line summary of a command in the activity log, whose chat is shown highlighted.

import type { ActivityEntry } from '../../../shared/assistant/activity-entry';
import type { PublicCatalogEntry } from '../../../shared/services/catalog';
import type { ServiceInstance } from '../../../shared/services/service';
import type { Dictionary } from '../../texts/id/dictionary';
import type { Translator } from '../../texts/translator';
import { serviceTypeName } from '../model/names';

/** Stands for the chat while the text is translated; nothing that people write holds it. */
export const TARGET_MARK = '\uE000';

export type SummaryParts = { before: string; target: string | null; after: string };

/** `text` was translated with `TARGET_MARK` in the place of the chat. */
export function splitSummary(text: string, target: string | null | undefined): SummaryParts {
  const [before = '', after] = text.split(TARGET_MARK, 2);
  return after === undefined ? { before, target: null, after: '' } : { before, target: target ?? null, after };
}

export const activitySummaryPlain = ({ before, target, after }: SummaryParts) => `${before}${target ?? ''}${after}`;

/** Without them the core's own summary is all there is to show. */
export const activityHasDetails = ({ target, includeChats, scoped }: ActivityEntry) =>
  Boolean(target) || includeChats !== undefined || scoped !== undefined;

export function serviceNameOfActivity(
  translator: Translator<Dictionary>,
  { serviceId, serviceType }: ActivityEntry,
  services: readonly ServiceInstance[],
  catalog: readonly PublicCatalogEntry[],
): string | null {
  const service = services.find(({ id }) => id === serviceId);
  if (service) return service.name;
  if (!serviceType) return null;
  const entry = catalog.find(({ id }) => id === serviceType);
  return serviceTypeName(translator, entry, serviceType);
}
