/*
 * Starts two updates of the same setting without waiting for the first, on settings held in a
 * variable, and checks that each answer shows its own change and that the later one remains.
 */
import { expect, test } from 'vitest';
import { applySettingsPatch, DEFAULT_SETTINGS, type SettingsPatch } from '../../../shared/app/settings';
import { settingsUiPart } from './settings-ui-part';

test('of two quick changes of the default network profile the last one counts', async () => {
  let settings = DEFAULT_SETTINGS;
  const answers: Array<(isWanted: boolean) => void> = [];
  const exists = () => true;
  const { requests } = settingsUiPart({
    settings: {
      get: () => settings,
      update: (patch: SettingsPatch) => (settings = applySettingsPatch(settings, patch)),
      onChange: () => () => {},
    },
    references: { networkProfileExists: exists, workspaceExists: exists, serviceExists: exists },
    // Leaves each question open until the test answers it, which keeps the updates overlapping.
    mayLeaveDefaultRoute: () => new Promise((resolve) => answers.push(resolve)),
    onPageStarts() {},
    lang: () => 'en',
  }).settings;
  const settle = () => new Promise((resolve) => setTimeout(resolve));
  const changes = ['office', null].map((defaultProfileId) =>
    requests['settings:update']({ network: { defaultProfileId } }),
  );
  // Each round lets waiting work run, then answers one question with yes. The second may come up
  // only after the first is answered, and `?.` allows for a round without any.
  for (let asked = 0; asked < 2; asked++) {
    await settle();
    answers.shift()?.(true);
  }
  expect((await Promise.all(changes)).map(({ network }) => network.defaultProfileId)).toEqual(['office', null]);
  expect(settings.network.defaultProfileId).toBe(null);
});
