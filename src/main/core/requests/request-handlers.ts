// What a feature brings to answer the main window's page. The router has checked the sender, the arguments and the
// lock before a handler runs.
import type { InvokeArguments, SendArguments } from '../../../shared/request-arguments';
import type { InvokeChannel, SendChannel } from '../../../shared/ui-messages';

/** By the request's name. The page waits for the answer, or reads the text of the error. */
export type RequestHandlers = {
  readonly [Channel in InvokeChannel]?: (...args: InvokeArguments<Channel>) => unknown;
};

/** By the notice's name. Nobody waits, and nobody hears of an error. */
export type NoticeHandlers = {
  readonly [Channel in SendChannel]?: (...args: SendArguments<Channel>) => void;
};
