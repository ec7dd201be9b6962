// The browsers that a service can pass for, and the check of a name that was typed.
const FALLBACK_MAJOR = '146';
/**
 * Counted after trimming; a text of exactly 512 characters still passes.
 */
const MAX_CHARS = 512;

const WINDOWS = 'Windows NT 10.0; Win64; x64';
const MAC = 'Macintosh; Intel Mac OS X 10_15_7';

export function userAgentPresets(engineVersion: string): ReadonlyArray<{ label: string; value: string }> {
  const version = `${/^(\d+)\./.exec(engineVersion)?.[1] ?? FALLBACK_MAJOR}.0.0.0`;
  const chromeOn = (system: string) =>
    `Mozilla/5.0 (${system}) AppleWebKit/537.36 (KHTML, like Gecko) Chrome/${version} Safari/537.36`;
  // The Firefox and Safari entries have fixed versions and ignore the engine. The tests pick
  // entries by position, so a new one belongs at the end.
  return [
    { label: 'Chrome · Windows', value: chromeOn(WINDOWS) },
    { label: 'Chrome · macOS', value: chromeOn(MAC) },
    { label: 'Chrome · Linux', value: chromeOn('X11; Linux x86_64') },
    { label: 'Edge · Windows', value: `${chromeOn(WINDOWS)} Edg/${version}` },
    { label: 'Firefox · Windows', value: `Mozilla/5.0 (${WINDOWS}; rv:140.0) Gecko/20100101 Firefox/140.0` },
    {
      label: 'Safari · macOS',
      value: `Mozilla/5.0 (${MAC}) AppleWebKit/605.1.15 (KHTML, like Gecko) Version/18.5 Safari/605.1.15`,
    },
  ];
}

/** "unsendable" holds a character that a header cannot carry. */
export function userAgentProblem(typed: string): 'empty' | 'tooLong' | 'invalid' | 'unsendable' | null {
  const text = typed.trim();
  if (text === '') return 'empty';
  if (text.length > MAX_CHARS) return 'tooLong';
  // Has to come before the ASCII test, which would also refuse a control character but call it
  // 'unsendable'.
  if (/\p{Cc}/u.test(text)) return 'invalid';
  return /^[ -~]+$/.test(text) ? null : 'unsendable';
}
