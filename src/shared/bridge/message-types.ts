// What every message between the main window's page and the core carries: both sides take their types from here. The
// rows stand in requests/, beside the rules of the arguments. `unknown` marks a record that nobody has described yet.
import type * as v from 'valibot';
import type { INVOKE_ARG_SCHEMAS, SEND_ARG_SCHEMAS } from './request-arguments';
import type { AccountAnswers, AccountEvents } from './requests/account';
import type { ApplicationAnswers, ApplicationEvents } from './requests/application';
import type { CallAnswers, CallEvents } from './requests/calls';
import type { ChatAnswers, ChatDraftEvents, ChatEvents } from './requests/chat';
import type { PrivacyAnswers, PrivacyEvents } from './requests/privacy';
import type { RemoteAccessAnswers, RemoteAccessEvents } from './requests/remote-access';
import type { ServiceAnswers, ServiceEvents } from './requests/services';
import type { TransferAnswers, TransferEvents } from './requests/transfer';
import type { EventChannel, InvokeChannel, SendChannel } from './ui-messages';

type Answers = AccountAnswers &
  ApplicationAnswers &
  CallAnswers &
  ChatAnswers &
  PrivacyAnswers &
  RemoteAccessAnswers &
  ServiceAnswers &
  TransferAnswers;
type Events = AccountEvents &
  ApplicationEvents &
  CallEvents &
  ChatDraftEvents &
  ChatEvents &
  PrivacyEvents &
  RemoteAccessEvents &
  ServiceEvents &
  TransferEvents;

/** A request or an event without a row does not compile here. */
export type Answer<Channel extends InvokeChannel> = Answers[Channel];
export type Payload<Channel extends EventChannel> = Events[Channel];

/** What the page hands over. The handler gets the checked values: see `InvokeArguments`. */
export type CallArguments<Channel extends InvokeChannel> = RequestCalls[Channel];
export type NoticeArguments<Channel extends SendChannel> = NoticeCalls[Channel];

/** The requests that need no arguments. */
export type ReadChannel = {
  [Channel in InvokeChannel]: readonly [] extends CallArguments<Channel> ? Channel : never;
}[InvokeChannel];
/** The events that carry such a value. */
export type EventWith<Value> = {
  [Channel in EventChannel]: Payload<Channel> extends Value ? Channel : never;
}[EventChannel];

type RequestCalls = { [Channel in InvokeChannel]: Given<(typeof INVOKE_ARG_SCHEMAS)[Channel]> };
type NoticeCalls = { [Channel in SendChannel]: Given<(typeof SEND_ARG_SCHEMAS)[Channel]> };

type Given<Schema extends v.GenericSchema> = OptionalTail<Unchanged<v.InferInput<Schema>>>;

/** Arguments are copied on their way, so frozen lists are as good as any. */
type Unchanged<Value> = Value extends object ? { readonly [Key in keyof Value]: Unchanged<Value[Key]> } : Value;

/** The last arguments may be left out where their rules allow it. */
type OptionalTail<List> = List extends readonly [...infer First, infer Last]
  ? undefined extends Last
    ? readonly [...OptionalTail<First>, Last?]
    : List
  : Extract<List, readonly unknown[]>;
