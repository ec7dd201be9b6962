/*
 * Drives the notification policy with made-up activity, hub states and a clock moved by hand, and
 * collects the texts that it would show. The tests cover which events are worth telling, who is
 * named, and how repeats are held back. Most expectations depend on the order of the events,
 * because the policy remembers what it has already told or read.
 */
import assert from 'node:assert/strict';
import { test } from 'vitest';
import { DEFAULT_SETTINGS } from '../../../shared/app/settings';
import type { ActivityEntry } from '../../../shared/assistant/activity-entry';
import { createEvent } from '../../../shared/base/event';
import type { HubConnection } from '../../../shared/online/hub-status';
import { createManualTimers } from '../../../testing/fixtures/manual-timers';
import { createAiNotifyPolicy } from './ai-notify-policy';

/**
 * A finished message to Ana, which the tests vary field by field. It has no `origin`, so the
 * policy takes it for the assistant's.
 */
const sent: ActivityEntry = {
  commandId: 'c1',
  type: 'message.send',
  serviceId: 'a',
  serviceType: 'chat',
  summary: '',
  status: 'succeeded',
  errorCode: null,
  receivedAt: '',
  finishedAt: null,
  target: 'Ana',
};

function setup() {
  const fail = (error: unknown) => {
    throw error;
  };
  const entries = createEvent<ActivityEntry>(fail);
  const hubChanged = createEvent<void>(fail);
  const timers = createManualTimers();
  // One object that the policy reads afresh through the callbacks below, so a test changes the
  // situation by assigning to it between two events.
  const facts = { isWindowInUse: false, isContentHidden: false, connection: 'connected' as HubConnection };
  const said: string[] = [];
  const notices = createAiNotifyPolicy({
    hub: { status: () => facts, onChange: hubChanged.on },
    activity: { onEntry: entries.on },
    settings: { get: () => DEFAULT_SETTINGS },
    lang: () => 'en',
    timers,
    now: timers.monotonicMs,
    isWindowInUse: () => facts.isWindowInUse,
    isContentHidden: () => facts.isContentHidden,
    serviceName: (id) => `Service ${id}`,
    memberName: (id) => (id === 'budi' ? 'Budi' : null),
    showSystem: ({ body }) => void said.push(body),
    openActivity() {},
  });
  // Must come before any event, as this is where the policy subscribes and takes "connected" as
  // the first known state.
  notices.start();
  const connect = (connection: HubConnection) => {
    // Set before the event goes out, because the listener asks the hub for its status.
    facts.connection = connection;
    hubChanged.emit();
  };
  return { facts, timers, said, connect, tell: (more: Partial<ActivityEntry>) => entries.emit({ ...sent, ...more }) };
}

test('tells once how a message ended', () => {
  const { tell, said, facts } = setup();
  facts.isWindowInUse = true;
  // Dropped while the window is in use, and not remembered as told. Otherwise the same command and
  // status would stay silent below.
  tell({});
  facts.isWindowInUse = false;
  // Only the first "succeeded" speaks: the second has the same command and status, and the other
  // states have no text.
  for (const status of ['received', 'running', 'succeeded', 'succeeded', 'rejected'] as const) tell({ status });
  // Hidden content removes the target, so the text without a name is chosen.
  facts.isContentHidden = true;
  tell({ commandId: 'c2', status: 'failed' });
  assert.deepEqual(said, ['AI sent a Service a message to Ana', "AI couldn't send a Service a message"]);
});

test('names whoever did it, and no member on a locked screen', () => {
  const { tell, said, facts } = setup();
  const read = { type: 'conversation.read', origin: 'web' } as const;
  tell({ ...read, commandId: '1' });
  tell({ ...read, commandId: '2', actorId: 'budi' });
  facts.isContentHidden = true;
  // The other service keeps this apart from Budi's read just before, which would silence it for a
  // minute. With content hidden, he becomes "The dashboard" and Ana is left out.
  tell({ ...read, commandId: '3', actorId: 'budi', serviceId: 'b' });
  // Service a was read a moment ago, but by others. The minute counts for each reader and service
  // together, so the assistant's read is still told.
  tell({ ...read, commandId: '4', origin: 'ai' });
  assert.deepEqual(said, [
    'The dashboard read a Service a conversation with Ana',
    'Budi read a Service a conversation with Ana',
    'The dashboard read a Service b conversation',
    'AI read a Service a conversation',
  ]);
});

test('tells once a minute for each service that the assistant reads', () => {
  const { tell, said, timers } = setup();
  const read = (commandId: string, serviceId: string) => tell({ commandId, serviceId, type: 'conversation.read' });
  read('1', 'a');
  timers.advance(30_000);
  // Silent, and it does not start the minute again.
  read('2', 'a');
  read('3', 'b');
  timers.advance(30_000);
  // Exactly 60,000 ms after the first read, which is no longer less than the limit, so it is told.
  read('4', 'a');
  assert.deepEqual(
    said.map((text) => /Service \w/.exec(text)?.[0]),
    ['Service a', 'Service b', 'Service a'],
  );
});

test('tells when the link is lost to somebody else', () => {
  const { connect, said } = setup();
  for (const connection of ['disconnected', 'replaced', 'replaced', 'revoked', 'connected'] as const) {
    connect(connection);
  }
  // One notice for "replaced" and one for "revoked". The repeated "replaced" is no change, and a
  // plain "disconnected" has no text.
  assert.equal(said.length, 2);
});
