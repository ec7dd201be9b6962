// Takes secrets out of everything that goes into the log.
import { issuePaths, isValidationFailure } from '../../../shared/base/schema-problems';
import { TOKEN_PREFIXES } from '../../../shared/base/token-prefixes';

const MARK = '[disamarkan]';
const LOG_STACK_MAX = 4096;
const MAX_DEPTH = 4;
const NODE_ERROR_CODE = /^[A-Z][A-Z0-9_]{1,39}$/;

const SECRET_FIELD =
  /^(token|authorization|password|secret|hmac|cookie|code|access_?token|refresh_?token|id_?token|device_?code|user_?code)$/i;

const SECRET_TEXTS: ReadonlyArray<[pattern: RegExp, replacement: string]> = [
  [/Bearer\s+[\w.~+/=-]+/gi, `Bearer ${MARK}`],
  [/eyJ[\w-]{8,}\.[\w-]{8,}\.[\w-]{8,}/g, '[jws disamarkan]'],
  [new RegExp(`(${Object.values(TOKEN_PREFIXES).join('|')})[\\w-]{8,}`, 'g'), `$1${MARK}`],
  [/([?#&](?:c|t|code|token|access_token|refresh_token|id_token|device_code)=)[\w.~%+/=-]{16,}/gi, `$1${MARK}`],
];

const redactText = (text: string) =>
  SECRET_TEXTS.reduce((clean, [pattern, replacement]) => clean.replace(pattern, replacement), text);

function redactError(error: Error, depth: number) {
  // A failed validation quotes the refused value in its message, and the stack begins with the message.
  const message = isValidationFailure(error) ? issuePaths(error) : error.message;
  const stack = redactText((error.stack ?? '').replace(error.message, () => message));
  const { code } = error as { code?: unknown };
  return {
    name: error.name,
    message: redactText(message),
    stack: stack.length > LOG_STACK_MAX ? `${stack.slice(0, LOG_STACK_MAX)}…` : stack,
    ...(typeof code === 'string' && NODE_ERROR_CODE.test(code) ? { errCode: code } : {}),
    ...(error.cause !== undefined && depth < MAX_DEPTH ? { cause: redact(error.cause, depth + 1) } : {}),
  };
}

export function redact(value: unknown, depth = 0): unknown {
  if (typeof value === 'string') return redactText(value);
  if (typeof value !== 'object' || value === null) return value;
  if (value instanceof Error) return redactError(value, depth);
  if (depth > MAX_DEPTH) return '[…]';
  if (ArrayBuffer.isView(value)) return `[${value.byteLength} byte]`; // a key or a picture; no use in a log
  if (Array.isArray(value)) return value.map((item) => redact(item, depth + 1));
  return Object.fromEntries(
    Object.entries(value).map(([field, item]) => [field, SECRET_FIELD.test(field) ? MARK : redact(item, depth + 1)]),
  );
}
