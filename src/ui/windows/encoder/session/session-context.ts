// What all parts of one session share.
import type { LiveViewEncError } from '../../../../shared/sharing/live-view-encoder-errors';
import type { EncoderBridge } from '../../../../shared/sharing/live-view-encoder-messages';
import type { CodecPlan } from '../codecs/codec-plan';
import type { EncoderEnvironment } from '../environment';

export type SessionContext = Readonly<{
  sid: string;
  env: EncoderEnvironment;
  isEnded(): boolean;
  /** After the end, nothing leaves by these two. */
  send: EncoderBridge['send'];
  error(code: LiveViewEncError): void;
  /** Both come with the first offer. */
  sender(): RTCRtpSender | null;
  lastPlan(): CodecPlan | null;
}>;
