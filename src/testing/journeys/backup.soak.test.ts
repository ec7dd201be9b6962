// Backups through the desktop's real file dialog.
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { MAX_BACKUP_PLAINTEXT } from '../../main/online/sync/backup/file/backup-format';
import { encryptBackup } from '../../main/online/sync/backup/file/write-backup';
import { startApplication } from '../desk/application';
import { answerFileDialog, restingService, syncPageOf } from '../desk/sync-page';
import { invoke } from '../desk/two-applications';

const PASSWORD = 'tea at the harbour';

test('plain and encrypted, merged and replaced; hostile files change nothing', { timeout: 280_000 }, async () => {
  const services = ['Payroll', 'Intranet'].map(restingService);
  const app = await startApplication({ services, environment: { HV_TEST_DOH_URL: 'https://127.0.0.1:1/dns-query' } });
  onTestFinished(app.stop);
  const { open, use, press, sees, fill, names, check } = syncPageOf(app);
  const path = (name: string) => join(app.desktop.folder, `${name}.hvbackup`);
  // The proxy password and the script on the first service are followed through both files: the
  // first must stay out of the plain one, the second must not come back.
  const proxy = { name: 'Office', type: 'http', host: '127.0.0.1', port: 9, username: 'me', password: 'hunter2' };
  const { id: networkProfileId } = await invoke<{ id: string }>(app, 'network:create', proxy);
  await invoke(app, 'services:update', services[0]!.id, { networkProfileId, appearance: { customJs: 'void 0' } });
  async function choose(name: string) {
    await press(/^Choose file/);
    await answerFileDialog(app, path(name));
  }
  async function unlock() {
    await fill('Backup password', PASSWORD);
    await press('Open backup');
  }

  await open('Backup');
  await check('backup-tab');
  await press('Create backup…');
  await use('switch', 'Protect with a password');
  await press('Save backup…');
  // The name is typed without its ending, yet the file is read with it below, so the application
  // has to add it.
  await answerFileDialog(app, path('plain').replace('.hvbackup', ''));
  await press('Create backup…');
  await fill('Backup password', PASSWORD);
  await fill('Repeat password', PASSWORD);
  // Only the encrypted backup takes the proxy password along.
  await use('switch', /^Include proxy/);
  await press('Save backup…');
  await answerFileDialog(app, path('sealed'));

  await invoke(app, 'services:remove', services[1]!.id, { clearData: true });
  await invoke(app, 'services:add', { type: 'custom', name: 'Holidays', url: 'http://127.0.0.1:9/' });
  const plain = readFileSync(path('plain'), 'utf8');
  expect(plain).not.toContain('hunter2');
  const { data, ...header } = JSON.parse(plain);
  // A properly encrypted file whose content is padded with spaces to one character above the
  // limit. It takes its header from the plain backup, so only the size is out of order.
  const bomb = await encryptBackup(
    { ...header, encrypted: true },
    JSON.stringify(data).padEnd(MAX_BACKUP_PLAINTEXT + 1),
    PASSWORD,
  );
  writeFileSync(path('bomb'), JSON.stringify(bomb));
  // Raises the cost of the key to 2^30. The file has to be refused as soon as it is chosen, before
  // a password could set off the derivation.
  writeFileSync(path('costly'), JSON.stringify({ ...bomb, kdf: { ...bomb.kdf, N: 2 ** 30 } }));
  // Slips 500,000 nested arrays in front of the first "schema" key. The text is still well-formed
  // JSON, but far deeper than a backup.
  writeFileSync(path('deep'), plain.replace('"schema"', `"x":${'['.repeat(500_000)}${']'.repeat(500_000)},"schema"`));
  await press('Restore from backup…');
  await choose('deep');
  await sees('not a valid Halvana backup');
  await choose('costly');
  await sees('parameters are not supported');
  await check('backup-refused');
  // The password is the right one here, but the oversized content gets the same answer as a wrong
  // one.
  await choose('bomb');
  await unlock();
  await sees('Wrong password');
  await check('backup-password');
  // After three refused files the list is as it was: Intranet removed, Holidays added.
  expect(await names()).toEqual(['Payroll', 'Holidays']);

  await press('Choose another file');
  await choose('plain');
  // Payroll exists on both sides and is reported as found. Merging adds only the missing Intranet
  // and keeps Holidays, which the file does not know.
  await sees('Found in: Payroll');
  await check('backup-merge');
  await press('Restore');
  await expect.poll(names).toEqual(['Payroll', 'Intranet', 'Holidays']);

  await invoke(app, 'services:remove', services[0]!.id, { clearData: true });
  // The proxy goes too, so the encrypted backup has to restore it along with the service that uses
  // it.
  await invoke(app, 'network:remove', networkProfileId);
  await press('Restore from backup…');
  await choose('sealed');
  await unlock();
  const answersMs: number[] = [];
  // Keeps asking for the names while the key is derived and times each answer. An application that
  // blocked meanwhile would show one very slow answer, and the loop fails if the contents have not
  // appeared within 30 seconds.
  for (const began = performance.now(); !(await app.ui.getByText('Backup contents').isVisible()); ) {
    const asked = performance.now();
    await names();
    answersMs.push(performance.now() - asked);
    expect(asked - began).toBeLessThan(30_000);
  }
  console.info(
    `While the key was derived: ${answersMs.length} answers, the slowest ${Math.max(...answersMs).toFixed()} ms`,
  );
  await use('radio', /^Replace everything/);
  await use('checkbox', /^I understand 1 service/);
  await press('Restore');
  await expect.poll(names, { timeout: 20_000 }).toEqual(['Payroll', 'Intranet']);
  // The proxy returns under its old id and with its password, so the link from the service still
  // holds.
  expect(await invoke(app, 'network:list')).toMatchObject([{ id: networkProfileId, hasPassword: true }]);
  // The script “void 0” from the beginning is empty after the restore. The second service may look
  // like anything, but there must be exactly two.
  expect(await invoke(app, 'services:list')).toMatchObject([{ networkProfileId, appearance: { customJs: '' } }, {}]);
});
