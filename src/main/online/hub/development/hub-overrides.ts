// What an end-to-end test may ask of the link through the environment. A packaged build never reads it.

export type HubTestOverrides = Readonly<{
  /** The test says what the chat lists hold; no page is read. */
  scriptedObserver: boolean;
  testHook: boolean;
}>;

export const NO_HUB_OVERRIDES: HubTestOverrides = Object.freeze({ scriptedObserver: false, testHook: false });

export function parseHubTestOverrides(
  isPackaged: boolean,
  environment: Readonly<Record<string, string | undefined>>,
): HubTestOverrides {
  if (isPackaged || environment['HV_E2E'] !== '1') return NO_HUB_OVERRIDES;
  const scriptedObserver = environment['HV_TEST_INBOX_OBSERVER'] === 'script';
  return Object.freeze({ scriptedObserver, testHook: scriptedObserver || environment['HV_TEST_HUB_HOOK'] === '1' });
}
