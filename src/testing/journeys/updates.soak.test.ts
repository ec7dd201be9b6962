// Real releases update each other.
import { setTimeout as sleep } from 'node:timers/promises';
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest';
import { imageName, OLD, prepareReleasedApplication, startVendor, type Vendor } from '../desk/released-application';

const NEW = imageName('0.6.0');

let vendor: Vendor;
beforeAll(async () => {
  vendor = await startVendor();
  await vendor.release('0.6.0');
}, 600_000);
afterAll(() => vendor?.stop());

async function prepare(environment?: NodeJS.ProcessEnv) {
  const app = await prepareReleasedApplication(vendor, environment);
  onTestFinished(app.stop);
  return app;
}

test('one click leads to the newer version, still signed in, and so does the old name', {
  timeout: 400_000,
}, async () => {
  const app = await prepare();
  expect(await app.start()).toBe('0.5.6');
  await app.signIn();

  const restart = app.ui.getByRole('button', { name: 'Install version 0.6.0 and restart the app' });
  // Nobody asks for the download here, so the time covers the check and the download that the
  // application starts itself.
  await restart.waitFor({ timeout: 120_000 });
  await restart.click();
  expect(await app.arrive()).toBe('0.6.0');
  await app.ui.getByText('Halvana updated to 0.6.0').waitFor();
  await app.isSignedIn();
  expect(app.images()).toEqual([NEW]);

  await app.kill();
  // The image with the old name is gone by now, as the line above the kill shows, yet opening it
  // by that name still has to work.
  expect(await app.start(OLD)).toBe('0.6.0');
});

test('with an update waiting, a restart comes back and a quit installs', { timeout: 400_000 }, async () => {
  const app = await prepare();
  await app.start();
  await app.download();
  await app.ask('app:relaunch').catch(() => {}); // the page goes with it
  await app.arrive();
  // The restart has not installed the update, so it is downloaded again before the quit that does.
  await app.download();
  await app.ask('app:quit').catch(() => {});
  await expect.poll(app.images, { timeout: 30_000 }).toEqual([NEW]);
  await app.kill();
  expect(await app.start(NEW)).toBe('0.6.0');
});

test('whoever opens it again while it installs gets the newer version', { timeout: 600_000 }, async () => {
  const app = await prepare();
  // The delays put the second start at different moments of the installation. Each round begins
  // with the old image again.
  for (const delayMs of [0, 100, 200, 300, 900]) {
    app.putOldImage();
    await app.start();
    await app.download();
    // Not awaited, so that the delay counts from the request to quit.
    void app.ask('app:quit').catch(() => {});
    await sleep(delayMs);
    expect(await app.start(OLD)).toBe('0.6.0');
    await app.kill();
  }
});

test('whenever an installation is killed, every image that is left starts', { timeout: 1_800_000 }, async () => {
  const app = await prepare();
  // Thirteen rounds, from 0 to 6 seconds in steps of half a second.
  for (let delayMs = 0; delayMs <= 6_000; delayMs += 500) {
    app.putOldImage();
    await app.start();
    await app.download();
    void app.ask('updates:install').catch(() => {});
    await sleep(delayMs);
    await app.kill();
    const images = app.images();
    expect(images).not.toEqual([]);
    for (const image of images) {
      // An image's name contains its version, so this holds for the old and the new one alike:
      // each has to start as what it is called.
      expect(image).toContain(await app.start(image));
      await app.kill();
    }
  }
});
