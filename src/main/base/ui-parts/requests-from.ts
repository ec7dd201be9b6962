// Answers the requests of a feature with the operations of the same names: `open` answers "team:open".
import {
  type InvokeChannel,
  type RequestFeature,
  type RequestOf,
  requestsOf,
} from '../../../shared/bridge/ui-messages';
import type { RequestHandler, RequestsOf } from './request-handlers';

type OperationName<Channel extends InvokeChannel> = Channel extends `${string}:${infer Name}` ? Name : never;

/** A service with one operation for each request of the feature. It may have others. */
export type Answering<Feature extends RequestFeature> = {
  readonly [Channel in RequestOf<Feature> as OperationName<Channel>]: RequestHandler<Channel>;
};

export function requestsFrom<Feature extends RequestFeature>(
  feature: Feature,
  service: Answering<Feature>,
): RequestsOf<Feature> {
  const operations = service as unknown as Readonly<Record<string, (...args: readonly unknown[]) => unknown>>;
  const entries = requestsOf(feature).map((channel) => {
    const name = channel.slice(channel.indexOf(':') + 1);
    return [channel, (...args: readonly unknown[]) => operations[name]!(...args)] as const;
  });
  return Object.fromEntries(entries) as unknown as RequestsOf<Feature>;
}
