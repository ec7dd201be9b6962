// How long one send holds the core when the journal, the activity log and the ledger are all full.
import { randomUUID } from 'node:crypto';
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { ACTIVITY_MAX } from '../../main/assistant/activity/activity-store';
import { JOURNAL_HARD_CAP } from '../../main/assistant/commands/dispatcher/command-journal';
import type { ExecRequest, SendRequest } from '../../main/assistant/commands/executor/exec-request';
import { hmacDigest, newLedgerKey } from '../../main/assistant/send-guard/ledger/digests';
import { emptyLedger } from '../../main/assistant/send-guard/ledger/ledger';
import { createSendGuard } from '../../main/assistant/send-guard/send-guard';
import { nullLogger } from '../../main/base/logging/logger';
import { writeAtomic } from '../../main/base/storage/atomic-write';
import { SEND_GUARD_LIMITS } from '../../shared/assistant/automation-policy';
import { COMMAND_TYPES } from '../../shared/assistant/command-types';
import { createTestDispatcher } from '../fixtures/test-dispatcher';
import { testService } from '../fixtures/test-views';
import { type Figure, median } from './figure';

const SENDS = 60;
const SERVICE = testService('telegram-000001', { type: 'telegram', ai: { read: true, send: true } });
const EARLIER = Date.parse('2029-12-31T20:00:00Z');
/** Queued, running, done and acknowledged; received, running and ended. */
const WRITES = { 'journal.json': 4, 'activity.json': 3 };

const many = <T>(length: number, make: (index: number) => T) => Array.from({ length }, (_, index) => make(index));

function fillFiles(folder: string) {
  const write = (name: string, value: object) => writeFileSync(join(folder, name), JSON.stringify(value));
  const time = (index: number) => new Date(EARLIER + index).toISOString();
  const sessionId = randomUUID();
  const done = { state: 'done', sessionId, resultAcked: true, expiresAt: time(0) };
  write('journal.json', {
    v: 1,
    records: many(JOURNAL_HARD_CAP, (index) => ({ commandId: randomUUID(), ...done, receivedAt: time(index) })),
  });
  const entry = {
    type: 'message.send',
    serviceId: SERVICE.id,
    serviceType: SERVICE.type,
    summary: 'Send Telegram message to @sari_w',
  };
  const ended = { status: 'succeeded', errorCode: null, receivedAt: time(0), finishedAt: time(1) };
  write('activity.json', {
    v: 1,
    entries: many(ACTIVITY_MAX, () => ({ commandId: randomUUID(), ...entry, ...ended })),
  });

  const ledger = emptyLedger(newLedgerKey());
  const digest = (index: number) => hmacDigest(ledger.key, String(index));
  ledger.sends[SERVICE.id] = many(SEND_GUARD_LIMITS.sendsPerInstanceMax, (index) => ({
    at: EARLIER + index,
    origin: 'ai',
    chat: digest(index),
    text: digest(-index),
    newContact: false,
  }));
  ledger.chats[SERVICE.id] = Object.fromEntries(
    many(SEND_GUARD_LIMITS.chatsPerInstanceMax, (index) => [
      digest(index),
      { lastIn: EARLIER, lastOut: EARLIER + index, outSinceIn: 1 },
    ]),
  );
  write('sendguard.json', ledger);
}

/** The page takes no time here: what is left is the core's own work. */
async function execute(request: ExecRequest) {
  const { sendGuard: ticket } = request as SendRequest;
  const [chatRef, text] = ['@sari_w', 'Your order is on its way to you'];
  if (ticket.exec.claim({ refs: [chatRef], domLastIn: null }, text, false) !== null) throw new Error('No claim');
  ticket.commit({ chatRef, text, newContact: false });
  return { ok: true, result: { status: 'sent', chat: 'Sari' } } as const;
}

export async function measure(): Promise<Figure[]> {
  const folder = mkdtempSync(join(tmpdir(), 'hv-bench-'));
  fillFiles(folder);
  const registry = { list: () => [SERVICE], get: () => SERVICE };
  const rig = createTestDispatcher(folder, {
    registry,
    executor: { capabilities: () => COMMAND_TYPES, execute },
    sendGuard: () => guard,
  });
  let ledgerWrites = 0;
  const guard = createSendGuard({
    dir: folder,
    appVersion: '1.0.0',
    registry: { ...registry, onChange: () => () => {}, loadedCleanly: () => true, setLocalFields() {} },
    runtime: { all: () => ({}), onChange: () => () => {} },
    userLimits: () => rig.world.ai,
    hubStatus: () => ({ connection: 'connected' }),
    onSurroundingsChange: () => () => {},
    selectorVersionOf: () => 'v1',
    recordConsent: () => Promise.reject(new Error('Not asked for')),
    recordRestriction() {},
    notify() {},
    withdrawNotice() {},
    privateNotifications: () => false,
    isServiceLocked: () => false,
    delayScale: 0,
    lang: () => 'en',
    now: rig.timers.monotonicMs,
    timers: rig.timers,
    log: nullLogger,
    write(path, text) {
      ledgerWrites++;
      writeAtomic(path, text);
    },
  });

  const [ours, plain]: [number[], number[]] = [[], []];
  try {
    guard.start();
    for (let count = 0; count < SENDS; count++) {
      ledgerWrites = 0;
      const startedAt = performance.now();
      const command = await rig.deliver({ account: SERVICE.id });
      rig.dispatcher.handleResultAck(command.commandId, true);
      await rig.timers.advanceAsync(10_000);
      ours.push(performance.now() - startedAt);
      if (rig.told(command).at(-1) !== 'ok') throw new Error(`The send ended with ${rig.told(command)}`);

      const files = Object.entries({ ...WRITES, 'sendguard.json': ledgerWrites }).flatMap(([name, times]) =>
        many(times, () => readFileSync(join(folder, name))),
      );
      const plainAt = performance.now();
      for (const bytes of files) writeAtomic(join(folder, 'plain'), bytes);
      plain.push(performance.now() - plainAt);
    }
  } finally {
    await guard.stop();
    rmSync(folder, { recursive: true, force: true });
  }
  return [
    {
      name: 'a send holds the core, all files full',
      unit: 'ms',
      ours: median(ours),
      browsers: median(plain),
      besideName: 'writes',
      aim: '3 times',
    },
  ];
}
