// The names of the one-way messages between the core and the encoder page.

/** From the core to the page. */
export const LIVE_VIEW_ENC_EVENT_CHANNELS = [
  'liveViewEnc:start',
  'liveViewEnc:offer',
  'liveViewEnc:candidates',
  'liveViewEnc:capture',
  'liveViewEnc:neutral',
  'liveViewEnc:quality',
  'liveViewEnc:pause',
  'liveViewEnc:setConfiguration',
  'liveViewEnc:dcSend',
  'liveViewEnc:end',
  'liveViewEnc:prefs',
  'liveViewEnc:target',
] as const;
export type EncoderEventChannel = (typeof LIVE_VIEW_ENC_EVENT_CHANNELS)[number];

/** From the page to the core. */
export const LIVE_VIEW_ENC_SEND_CHANNELS = [
  'liveViewEnc:caps',
  'liveViewEnc:answer',
  'liveViewEnc:candidates',
  'liveViewEnc:state',
  'liveViewEnc:dc',
  'liveViewEnc:stats',
  'liveViewEnc:trackEnded',
  'liveViewEnc:error',
] as const;
export type EncoderSendChannel = (typeof LIVE_VIEW_ENC_SEND_CHANNELS)[number];
