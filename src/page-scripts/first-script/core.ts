// The core as a page's first script sees it: `pageHost` with the names and values that both sides have agreed on.
import type { CoreNotices, PageNotices, PageQuestions, PageRequests } from '../../shared/services/page-messages';

export type Core = {
  send<Name extends keyof PageNotices>(name: Name, words: PageNotices[Name]): void;
  /** Fails when the core refuses. */
  request<Name extends keyof PageRequests>(
    name: Name,
    words: PageRequests[Name]['ask'],
  ): Promise<PageRequests[Name]['answer']>;
  /** The whole page waits; null when the core did not answer. */
  ask<Name extends keyof PageQuestions>(
    name: Name,
    words: PageQuestions[Name]['ask'],
  ): PageQuestions[Name]['answer'] | null;
  onMessage<Name extends keyof CoreNotices>(name: Name, listener: (payload: CoreNotices[Name]) => void): () => void;
};
