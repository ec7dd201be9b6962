// The one-line summary of a command in the activity log, whose chat is shown highlighted.

import type { ActivityEntry } from '../../../shared/assistant/activity-entry';
import type { PublicCatalogEntry } from '../../../shared/services/catalog';
import type { ServiceInstance } from '../../../shared/services/service';
import type { Dictionary } from '../../texts/id/dictionary';
import type { Translator } from '../../texts/translator';
import { activityTypeLabel } from '../model/activity-labels';
import { serviceTypeName } from '../model/names';

/** Stands for the chat while the text is translated; nothing that people write holds it. */
export const SUMMARY_TARGET_MARK = '\uE000';

export type SummaryParts = { before: string; target: string | null; after: string };

/** `text` was translated with `SUMMARY_TARGET_MARK` in the place of the chat. */
export function splitSummary(text: string, target: string | null | undefined): SummaryParts {
  const [before = '', after] = text.split(SUMMARY_TARGET_MARK, 2);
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

function writeSummary(translator: Translator<Dictionary>, entry: ActivityEntry, service: string | undefined): string {
  const { t } = translator;
  const { type, summary, includeChats, scoped } = entry;
  if (type === 'message.send' || type === 'conversation.read') {
    const key = type === 'message.send' ? 'activity.summary.send' : 'activity.summary.read';
    if (entry.target?.trim()) return t(service ? key : `${key}NoService`, { service, target: SUMMARY_TARGET_MARK });
    return service ? t(`${key}NoTarget`, { service }) : activityTypeLabel(translator, type);
  }
  if (type === 'unread.list') {
    const base = t(includeChats ? 'activity.summary.unreadChats' : 'activity.summary.unread');
    if (!scoped) return t('activity.summary.allServices', { base });
    return service ? t('activity.summary.scoped', { base, service }) : base;
  }
  return type === 'service.list' ? t('activity.summary.serviceList') : summary || activityTypeLabel(translator, type);
}

/** Written anew from the entry's facts, so that old entries follow a change of the language. */
export function activitySummaryText(
  translator: Translator<Dictionary>,
  entry: ActivityEntry,
  serviceName: string | null,
): SummaryParts {
  if (!activityHasDetails(entry)) return { before: entry.summary, target: null, after: '' };
  const text = writeSummary(translator, entry, serviceName?.replaceAll(SUMMARY_TARGET_MARK, ''));
  return splitSummary(text, entry.target?.trim());
}
