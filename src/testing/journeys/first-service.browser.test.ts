// A newcomer adds a service by its address, writes in it, and finds it again after a restart.
import assert from 'node:assert/strict';
import { onTestFinished, test } from 'vitest';
import { startApplication } from '../desk/application';
import { startSite } from '../fixtures/test-sites';

const NOTES = `<textarea oninput="localStorage.note = value"></textarea>
<script>document.querySelector('textarea').value = localStorage.note ?? ''</script>`;

test('a service that was added and written in is there again after a restart', async () => {
  const site = await startSite('Notes', NOTES);
  onTestFinished(site.stop);
  const app = await startApplication();
  onTestFinished(app.stop);

  await app.ui.getByTestId('add-service-button').click();
  const dialog = app.ui.getByTestId('add-service');
  await dialog.locator('input').fill(site.url);
  await dialog.getByRole('button', { name: /custom/i }).click();
  await dialog.getByRole('button', { name: /^Add/ }).click();
  const openTile = () => app.ui.locator('[data-service-id][aria-selected=true]');
  const id = (await openTile().getAttribute('data-service-id'))!;
  await dialog.waitFor({ state: 'detached' });

  const note = async () => (await app.pageOf(id)).getByRole('textbox');
  await (await note()).click();
  await (await note()).pressSequentially('Buy milk');
  await app.restart();

  assert.equal(await openTile().getAttribute('data-service-id'), id);
  assert.equal(await (await note()).inputValue(), 'Buy milk');
  assert.deepEqual(site.cookies, [undefined, 'visitor=Notes-1']);
});
