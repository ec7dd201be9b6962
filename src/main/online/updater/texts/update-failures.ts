// Sorts the failures of an update into the few kinds that a person can do something about.
import { isRecord } from '../../../../shared/base/identifiers';

/**
 * Each kind is also a key in the table of update-texts.ts, so a new one needs its text there.
 */
export type UpdateFailure = 'offline' | 'server' | 'checksum' | 'disk-full' | 'permission' | 'signature' | 'unknown';

/**
 * Compared with the whole `code`; codes that appear only inside a message are left to a later
 * rule.
 */
const NETWORK_CODES =
  'ENOTFOUND EAI_AGAIN ECONNREFUSED ECONNRESET ECONNABORTED ETIMEDOUT EHOSTUNREACH ENETUNREACH ENETDOWN EPIPE'.split(
    ' ',
  );
/**
 * The last group accepts whole families by their prefix, so net::ERR_CONNECTION_RESET fits. The
 * others are named one by one, and net::ERR_ABORTED fits nothing.
 */
const NET_ERROR =
  /net::ERR_(?:INTERNET_DISCONNECTED|NAME_NOT_RESOLVED|NAME_RESOLUTION_FAILED|TIMED_OUT|ADDRESS_UNREACHABLE|TUNNEL_CONNECTION_FAILED|EMPTY_RESPONSE|SOCKET_NOT_CONNECTED|(?:CONNECTION|NETWORK|PROXY|SSL|CERT|HTTP2|QUIC)_\w+)/;

/**
 * Already made uniform by `classifyUpdateError`: the texts are never null, but `statusCode` may be
 * NaN.
 */
type Facts = { code: string; message: string; statusCode: number; name: string };
/** The first that fits. */
const RULES: ReadonlyArray<[UpdateFailure, (facts: Facts) => boolean]> = [
  ['checksum', ({ code, message }) => code === 'ERR_CHECKSUM_MISMATCH' || /checksum mismatch/i.test(message)],
  [
    'signature',
    ({ code, message }) =>
      code === 'ERR_UPDATER_INVALID_SIGNATURE' || /not signed by the application owner/i.test(message),
  ],
  ['disk-full', ({ code, message }) => code === 'ENOSPC' || /ENOSPC|no space left/i.test(message)],
  ['permission', ({ code, message }) => /\b(?:EACCES|EPERM|EROFS)\b/.test(`${code} ${message}`)],
  ['offline', ({ code, message }) => NETWORK_CODES.includes(code) || NET_ERROR.test(message)],
  ['offline', ({ message }) => /\b(?:ENOTFOUND|ECONNREFUSED|ECONNRESET|ETIMEDOUT|EAI_AGAIN)\b/.test(message)],
  ['offline', ({ message }) => /timeout|request timed out/i.test(message)],
  ['server', ({ statusCode, name }) => (Number.isInteger(statusCode) && statusCode >= 400) || name === 'HttpError'],
  ['server', ({ code }) => code.startsWith('ERR_UPDATER_')],
];

export function classifyUpdateError(error: unknown): UpdateFailure {
  // Anything thrown that is not a record, such as a string or null, is treated as the message
  // alone.
  const { code, message, statusCode, name } = isRecord(error) ? error : ({ message: error } as Record<string, unknown>);
  // Without this, a missing field would become the word "undefined" and be searched like a real
  // message.
  const text = (value: unknown) => (value === undefined || value === null ? '' : String(value));
  // A missing status becomes NaN, which the server rule turns away with `Number.isInteger`.
  const facts = { code: text(code), message: text(message), statusCode: Number(statusCode), name: text(name) };
  // The order of the rules decides: ERR_UPDATER_INVALID_SIGNATURE also begins with ERR_UPDATER_,
  // but is caught as a signature failure before the general server rule sees it.
  return RULES.find(([, fits]) => fits(facts))?.[0] ?? 'unknown';
}
