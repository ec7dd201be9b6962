// Which browser a service's page and requests say they come from.
export type UserAgentFacts = { browserUserAgent: string; platform: string; arch: string };

/** The long-term version: sites accept it for a year. */
const FIREFOX_ESR_VERSION = '153.0';
const LINUX_PROCESSORS: Readonly<Record<string, string>> = { arm64: 'aarch64', ia32: 'i686' };
/** What a request header can carry. */
const HEADER_TEXT = /^[\x20-\x7e\xa0-\xff]{1,512}$/;

function systemOf({ platform, arch }: UserAgentFacts): string {
  if (platform === 'win32') return 'Windows NT 10.0; Win64; x64';
  if (platform === 'darwin') return 'Macintosh; Intel Mac OS X 10.15';
  return `X11; Linux ${LINUX_PROCESSORS[arch] ?? 'x86_64'}`;
}

/** `wanted` is "chrome", "firefox" or a text of the user's own. One that cannot be sent counts as "chrome". */
export function resolveUserAgent(wanted: string, facts: UserAgentFacts): string {
  if (wanted === 'firefox') {
    return `Mozilla/5.0 (${systemOf(facts)}; rv:${FIREFOX_ESR_VERSION}) Gecko/20100101 Firefox/${FIREFOX_ESR_VERSION}`;
  }
  const own = wanted.trim();
  return wanted !== 'chrome' && HEADER_TEXT.test(own) ? own : facts.browserUserAgent;
}
