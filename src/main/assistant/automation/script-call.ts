// Turns a page function with its argument into one script, and the script's answer back into a value.
import { PageScriptError } from './errors';

export const MAX_SCRIPT_CHARS = 4 * 1_024 * 1_024;

/** A function that needs nothing outside its own text, or that text. */
export type PageFunction<Argument = never, Answer = unknown> = string | ((argument: Argument) => Answer);

const FUNCTION_START = /^(?:(?:async\s+)?function\b|\([^)]*\)\s*=>|[A-Za-z_$][\w$]*\s*=>)/;

export function serializeCall(pageFunction: PageFunction, argument?: unknown): string {
  const source = String(pageFunction).trim();
  if (!FUNCTION_START.test(source) || source.includes('[native code]')) {
    throw new TypeError('fungsi halaman harus berupa function atau arrow function mandiri');
  }
  const literal = JSON.stringify(argument)?.replaceAll('\u2028', '\\u2028').replaceAll('\u2029', '\\u2029');
  const script = `(() => {
    const answered = (v) => ({ ok: true, v });
    const failed = (error) => {
      try { return { ok: false, e: String(error?.message || error).slice(0, 300) }; }
      catch { return { ok: false, e: 'error' }; }
    };
    try {
      const value = (${source}\n)(${literal ?? 'undefined'});
      return typeof value?.then === 'function' ? value.then(answered, failed) : answered(value);
    } catch (error) { return failed(error); }
  })()`;
  if (script.length > MAX_SCRIPT_CHARS) throw new RangeError('skrip halaman terlalu besar');
  return script;
}

export function unwrapEnvelope<Answer = unknown>(raw: unknown): Answer {
  if (typeof raw !== 'object' || raw === null || !('ok' in raw)) {
    throw new PageScriptError('skrip halaman tidak berjalan');
  }
  const { ok, v, e } = raw as { ok: unknown; v: Answer; e: unknown };
  if (!ok) throw new PageScriptError(`skrip halaman gagal: ${e}`);
  return v;
}
