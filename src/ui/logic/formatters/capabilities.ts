// What the assistant could do in a service of some type. Nothing is ruled out for a type that is not known.
import type { PublicCatalogEntry } from '../../../shared/services/catalog';

type Entry = Pick<PublicCatalogEntry, 'capabilities'>;

export const serviceCanRead = (entry: Entry | undefined) => entry?.capabilities.includes('conversation.read') ?? true;
export const serviceCanSend = (entry: Entry | undefined) => entry?.capabilities.includes('message.send') ?? true;
export const serviceUnreadOnly = (entry: Entry) =>
  entry.capabilities.includes('unread.list') && !serviceCanRead(entry) && !serviceCanSend(entry);
