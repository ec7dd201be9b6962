// What the rest of the application may ask of the chat's drafts.
import type { Answering } from '../../base/ui-parts/requests-from';

export type ChatDrafts = Answering<'chatDrafts'> & {
  isWriting(): boolean;
  /** Before the application ends, and before the chat stops: then nobody knows any more whose drafts these are. */
  saveLast(): Promise<void>;
};
