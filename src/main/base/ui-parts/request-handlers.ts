// What a feature brings to answer the main window's page. The router has checked the sender, the arguments and the
// lock before a handler runs.

import type { Answer } from '../../../shared/bridge/message-types';
import type { InvokeArguments, SendArguments } from '../../../shared/bridge/request-arguments';
import type { InvokeChannel, RequestFeature, RequestOf, SendChannel } from '../../../shared/bridge/ui-messages';

/** The page waits for the answer, or reads the text of the error. */
export type RequestHandler<Channel extends InvokeChannel> = (
  ...args: InvokeArguments<Channel>
) => Result<Answer<Channel>>;

/** Where the page expects no answer, it does not matter what an operation returns. */
type Result<Value> = [Value] extends [void] ? unknown : Value | Promise<Value>;

/** By the request's name, one handler for each request of the features: a missing one does not compile. */
export type RequestsOf<Feature extends RequestFeature> = {
  readonly [Channel in RequestOf<Feature>]: RequestHandler<Channel>;
};
export type InvokeMap = RequestsOf<RequestFeature>;

/** By the notice's name. Nobody waits, and nobody hears of an error. */
export type NoticeHandlers = {
  readonly [Channel in SendChannel]?: (...args: SendArguments<Channel>) => void;
};
