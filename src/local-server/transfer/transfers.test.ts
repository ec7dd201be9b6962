import { randomUUID } from 'node:crypto';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { signIn } from '../../testing/fixtures/scripted-desktop';
import { startTestServer } from '../../testing/fixtures/test-server';
import { createChunkFiles } from './chunk-files';

test('packages that are only announced take no room from another account', async () => {
  const rig = await startTestServer();
  onTestFinished(rig.stop);
  const { accounts, logins, transfer } = rig.server;

  async function announcer(email: string) {
    const { id } = accounts.create({ email, name: email });
    const [from, to] = [await signIn(rig.server, id), await signIn(rig.server, id)];
    const envelope = { enc: '', manifest: '', chunk_sha256: [''] };
    const offer = { keyFingerprint: '', mode: 'copy', totalBytes: 7 * 1_024 ** 3, envelope };
    const [sender, target] = [from, to].map((login) => logins.get(login.desktop_client_id)!);
    return () => transfer.transfers.create(sender!, target!, { ...offer, idempotencyKey: randomUUID() });
  }
  const [greedy, other] = [await announcer('greedy@example.org'), await announcer('other@example.org')];
  greedy();
  greedy();
  expect(greedy).toThrow('no room');
  expect(other().status).toBe('uploading');
});

test('a chunk that comes again while it is still being written takes its room once', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'hv-chunks-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const chunks = createChunkFiles(folder);
  const ids = Array.from({ length: 20 }, () => randomUUID());
  for (const id of ids) {
    chunks.begin(id);
    await Promise.all([1, 2].map(() => chunks.write(id, 0, Buffer.alloc(10))));
  }
  expect(chunks.arrivedBytes(ids)).toBe(200);
});
