// What developers and end-to-end tests may change about the network profiles. A packaged build never reads it.
type Environment = Readonly<Record<string, string | undefined>>;

export function parseNetworkTestOverrides(env: Environment, isPackaged: boolean) {
  const read = (name: string, needsTestMode = true) =>
    (!isPackaged && (!needsTestMode || env['HV_E2E'] === '1') && env[name]?.trim()) || '';
  const idleMs = Number(read('HV_TEST_TUNNEL_IDLE_MS'));
  const [dohUrl, echoUrl] = [read('HV_TEST_DOH_URL'), read('HV_IP_ECHO_URL', false)];
  return {
    tunnelProgram: read('HV_TEST_TUNNEL_BIN') || null,
    idleMs: Number.isInteger(idleMs) && idleMs >= 100 && idleMs <= 600_000 ? idleMs : undefined,
    dohUrl: /^https:\/\/127\.0\.0\.1(:\d+)?\//.test(dohUrl) ? dohUrl : null,
    /** A hub on this computer is out of reach for a proxy elsewhere. */
    echoUrl: /^https?:\/\//.test(echoUrl) && URL.canParse(echoUrl) ? echoUrl : null,
  };
}
