// Asks the Windows Hello program. Its word opens the lock, so it is run only when it is the one of this build.
import { attempt } from '../../../../shared/base/attempt';
import { APP_NAME, isRecord } from '../../../../shared/base/identifiers';
import type { Logger } from '../../../base/logging/log';
import type { Timers } from '../../../base/timing/timers';
import { checkHelloIntegrity, type HelloCommand } from './hello-command';
import { runHello } from './hello-run';

const OBSTACLES = ['device_not_present', 'not_configured', 'disabled_by_policy', 'device_busy'] as const;
const AVAILABILITY = ['available', 'unsupported', ...OBSTACLES] as const;
const RESULTS = ['verified', 'canceled', 'retries_exhausted', ...OBSTACLES] as const;
/**
 * The last two words are the helper's own: 'helper_missing' when no program passed the checks,
 * 'error' when it ran without a usable answer.
 */
export type HelloStatus = (typeof AVAILABILITY)[number] | 'helper_missing' | 'error';
export type HelloResult = (typeof RESULTS)[number] | 'helper_missing' | 'error';

const CHECK_LIMIT_MS = 10_000;
const VERIFY_LIMIT_MS = 120_000;
const MAX_MESSAGE = 200;

/**
 * Spreading splits the text by code points, so the cut at 200 cannot halve an emoji. Text of
 * nothing but spaces or control characters ends up empty and is replaced by the app's name.
 */
export const cleanMessage = (text: string) =>
  [...text.replace(/\p{Cc}/gu, ' ').trim()].slice(0, MAX_MESSAGE).join('') || APP_NAME;

export type HelloHelperDeps = { command: () => HelloCommand | null; timers: Timers; log: Logger };
export type HelloHelper = ReturnType<typeof createHelloHelper>;

export function createHelloHelper({ command, timers, log }: HelloHelperDeps) {
  // Holds path and version of programs that gave the right version. It saves the extra run, not
  // the hashing, which trustedProgram repeats for each request.
  const confirmedVersions = new Set<string>();
  let hasWarned = false;

  async function isIntact({ command: path, integrity: { sha256, required } }: HelloCommand) {
    // Hashing is skipped only when no digest is given and none is required; a given digest is
    // checked in either case.
    if (!required && sha256 === '') return true;
    const result = await checkHelloIntegrity(path, sha256);
    if (result.ok) return true;
    const { reason } = result;
    // Each request hashes again, so without this flag the same refusal would fill the log.
    if (!hasWarned)
      log.error('hv-hello ditolak: sidik SHA-256 ≠ build; Windows Hello mati, buka kunci dengan PIN', { reason });
    hasWarned = true;
    return false;
  }

  async function hasOurVersion(program: HelloCommand) {
    let first: string | undefined;
    const onLine = (line: string) => {
      first ??= line.trim();
    };
    const { ending, code } = await runHello(program, {
      word: '--version',
      limitMs: CHECK_LIMIT_MS,
      onLine,
      timers,
      log,
    });
    // The whole first line must match: where 1.0.0 is expected, 'hv-hello 1.0.0 beta' is refused.
    if (ending === 'exit' && code === 0 && first === `hv-hello ${program.expectVersion}`) return true;
    if (ending === 'timeout') log.warn('versi hv-hello tidak bisa dipastikan (timeout)');
    else
      log.error('versi hv-hello tidak cocok dengan aplikasi (instalasi belum lengkap)', { got: first?.slice(0, 64) });
    return false;
  }

  // The file is hashed before it is first run, because asking for the version already executes it.
  // A failed version check is not remembered, so the next request tries again.
  async function trustedProgram(): Promise<HelloCommand | null> {
    const program = command();
    if (!program || !(await isIntact(program))) return null;
    const key = `${program.command}\0${program.expectVersion}`;
    if (confirmedVersions.has(key)) return program;
    if (!(await hasOurVersion(program))) return null;
    confirmedVersions.add(key);
    return (await isIntact(program)) ? program : null; // it may have been exchanged during that run
  }

  /** The answer is the first line that holds a JSON object. */
  async function ask(word: 'check' | 'verify', limitMs: number, input?: string) {
    const heard: { answer?: Record<string, unknown> } = {};
    const program = await trustedProgram();
    if (!program) return { ending: 'missing', code: null, ...heard } as const;
    function onLine(line: string) {
      // A line that is not JSON becomes null and is passed over like other noise.
      const value: unknown = attempt(
        () => JSON.parse(line),
        () => null,
      );
      if (isRecord(value)) heard.answer ??= value;
    }
    // heard is spread after the run has been awaited; spread earlier, it would still lack the
    // answer that onLine puts there.
    return { ...(await runHello(program, { word, input, limitMs, onLine, timers, log })), ...heard };
  }

  return Object.freeze({
    async check(): Promise<HelloStatus> {
      const { ending, code, answer } = await ask('check', CHECK_LIMIT_MS);
      if (ending === 'missing') return 'helper_missing';
      const status = AVAILABILITY.find((known) => answer?.['event'] === 'availability' && answer['status'] === known);
      // A word alone is not enough: a program that says 'available' and then exits with 1 gives
      // 'error'.
      if (status && ending === 'exit' && code === 0) return status;
      log.warn('hv-hello check gagal', { ending, exitCode: code });
      return 'error';
    },

    async verify(text: string, windowHandle: string | null): Promise<HelloResult> {
      // Accepts exactly 16 lower-case hex digits after 0x, not all zero: '0x00000000000a01f2' is
      // passed on, while '0xa01f2' is sent as null.
      const hwnd = /^0x(?!0{16})[0-9a-f]{16}$/.test(windowHandle ?? '') ? windowHandle : null;
      // JSON escapes line breaks inside the text, so the request stays one line and the final
      // newline marks its end.
      const request = `${JSON.stringify({ message: cleanMessage(text), hwnd })}\n`;
      const { ending, code, answer } = await ask('verify', VERIFY_LIMIT_MS, request);
      if (ending === 'missing') return 'helper_missing';
      const result = RESULTS.find((known) => answer?.['event'] === 'result' && answer['result'] === known);
      if (result) return result;
      // Reached only without a known answer. A prompt left alone until the limit counts as
      // cancelled, so it does not add to the failures.
      if (ending === 'timeout') return 'canceled';
      log.warn('hv-hello verify gagal', { ending, exitCode: code });
      return 'error';
    },
  });
}
