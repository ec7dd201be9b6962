// The forms of the chat's identifiers and small values.
import * as v from 'valibot';
import { LOWER_UUID_PATTERN } from '../base/identifiers';
import { matching, wholeNumber } from '../base/schema-rules';
import { cleanDeviceLabel, deviceLabelProblem } from './chat-labels';

export const HVCHAT_HEX_ID_PATTERN = /^[0-9a-f]{32}$/;
export const HVCHAT_HEX_PATTERN = /^[0-9a-f]{1,256}$/;
export const HVCHAT_UUID_PATTERN = LOWER_UUID_PATTERN;
export const HVCHAT_AIK_FP_PATTERN = /^[0-9a-f]{64}$/;
export const HVCHAT_USERNAME_PATTERN = /^@?[A-Za-z_][A-Za-z0-9_]{2,29}$/;
export const HVCHAT_LINK_CODE_PATTERN = /^[0-9]{4}( [0-9]{4}){4}$/;
export const HVCHAT_MS_MAX = 8.64e15;

export const textOf = (min: number, max: number) => v.pipe(v.string(), v.minLength(min), v.maxLength(max));
export const atMost = <Item extends v.GenericSchema>(max: number, item: Item) =>
  v.pipe(v.array(item), v.maxLength(max));

/** Of a conversation or a device. */
export const HexId = matching(HVCHAT_HEX_ID_PATTERN);
export const ClientMsgId = matching(HVCHAT_HEX_ID_PATTERN);
export const Hex = matching(HVCHAT_HEX_PATTERN);
export const AccountId = matching(HVCHAT_UUID_PATTERN);
export const Fingerprint = matching(HVCHAT_AIK_FP_PATTERN);
export const Sha256Hex = matching(/^[0-9a-f]{64}$/);
export const LinkCode = matching(HVCHAT_LINK_CODE_PATTERN);
export const Ms = wholeNumber(0, HVCHAT_MS_MAX);
export const Seq = wholeNumber(1, Number.MAX_SAFE_INTEGER);
export const Count = wholeNumber(0, Number.MAX_SAFE_INTEGER);

export const HvChatUsernameSchema = matching(HVCHAT_USERNAME_PATTERN);
export const UsernameWire = textOf(3, 30);
export const DisplayNameWire = textOf(1, 100);

/** As a device names itself: judged. */
export const DeviceLabel = v.pipe(
  v.string(),
  v.check((label) => deviceLabelProblem(label) === null),
  v.trim(),
);
/** As it is shown: cleaned, never refused. */
export const ShownLabel = v.pipe(textOf(0, 256), v.transform(cleanDeviceLabel));
