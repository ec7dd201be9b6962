// What the encoder page may report. "fatal" ends the session, "capture" has lost the picture, "info" is for the log.
export const LIVE_VIEW_ENC_ERRORS = Object.freeze({
  webrtc_unavailable: 'fatal',
  peer_connection_failed: 'fatal',
  too_many_sessions: 'fatal',
  bad_event: 'info',
  unknown_session: 'info',
  renderer_exception: 'info',
  set_remote_failed: 'fatal',
  negotiation_failed: 'fatal',
  answer_invalid: 'fatal',
  offer_without_video: 'info',
  codec_mismatch: 'info',
  codec_preferences_rejected: 'info',
  add_candidate_failed: 'info',
  candidate_overflow: 'info',
  set_configuration_failed: 'info',
  capture_denied: 'capture',
  capture_failed: 'capture',
  replace_track_failed: 'info',
  neutral_unavailable: 'info',
  video_internal: 'info',
  apply_constraints_failed: 'info',
  set_parameters_failed: 'info',
  datachannel_rejected: 'info',
  dc_not_open: 'info',
  dc_message_too_large: 'info',
  dc_backpressure: 'info',
  dc_send_failed: 'info',
  capture_mismatch: 'info',
  codec_switch_unavailable: 'info',
  codec_switch_failed: 'info',
  prefs_invalid: 'info',
  target_invalid: 'info',
} as const);
/**
 * Narrower than what arrives from the page: the report schema for `liveViewEnc:error` checks only
 * the shape of a code, so it reaches the core as a plain string.
 */
export type LiveViewEncError = keyof typeof LIVE_VIEW_ENC_ERRORS;

/**
 * Takes any string, and a code that is not in the table counts as 'info', so it cannot end a
 * session. `Object.hasOwn` matters here: 'constructor' has the shape of a valid code, and a plain
 * lookup would find the inherited function.
 */
export const liveViewEncErrorClass = (code: string) =>
  Object.hasOwn(LIVE_VIEW_ENC_ERRORS, code) ? LIVE_VIEW_ENC_ERRORS[code as LiveViewEncError] : 'info';
