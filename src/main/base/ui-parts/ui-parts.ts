// What the features bring for the main window's page, and how the parts become one table.
import type { RequestFeature } from '../../../shared/bridge/ui-messages';
import type { EventSources } from './event-sources';
import type { InvokeMap, NoticeHandlers, RequestsOf } from './request-handlers';

export type UiPart<Feature extends RequestFeature> = {
  readonly requests: RequestsOf<Feature>;
  readonly notices?: NoticeHandlers;
  readonly events?: EventSources;
};

/** A feature answers for one or more groups of requests. Together the features must answer for all of them. */
export type UiPartsOf<Feature extends RequestFeature> = { readonly [F in Feature]: UiPart<F> };
export type UiParts = UiPartsOf<RequestFeature>;

export function joinUiParts(parts: UiParts) {
  const all = Object.values(parts) as ReadonlyArray<UiPart<RequestFeature>>;
  return {
    requests: Object.assign({}, ...all.map(({ requests }) => requests)) as InvokeMap,
    notices: Object.assign({}, ...all.map(({ notices }) => notices)) as NoticeHandlers,
    events: all.flatMap(({ events }) => events ?? []),
  };
}
