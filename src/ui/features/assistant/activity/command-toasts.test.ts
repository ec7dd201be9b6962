/*
 * Feeds entries to the activity store and compares the toasts that come of them. Each test fills
 * the log first, then starts the toasts, and then adds entries one by one, since only what is
 * added after the start can raise a toast. The stores are shared by all tests, so setup()
 * registers the end of the listening and the removal of the toasts for when the test is over.
 * Titles and descriptions are compared in English, which is loaded and chosen beforehand.
 */
import { beforeAll, expect, onTestFinished, test } from 'vitest';
import type { ActivityEntry } from '../../../../shared/assistant/activity-entry';
import { toast, useToastStore } from '../../../logic/toasts/toast-queue';
import { addActivity, setActivity } from '../../../state/store/activity';
import { useAppStore } from '../../../state/store/app-store';
import { loadDictionary } from '../../../texts/dictionaries';
import { startCommandToasts } from './command-toasts';

/**
 * What is given in more wins over the defaults. The stored summary appears in no expected toast,
 * as titles are made from the type, the target and the service.
 */
const entry = (
  commandId: string,
  status: ActivityEntry['status'],
  more: Partial<ActivityEntry> = {},
): ActivityEntry => ({
  ...{ commandId, status, type: 'message.send', serviceId: null, serviceType: null, summary: 'As it was stored' },
  ...{ errorCode: null, receivedAt: '2026-03-01T10:00:00Z', finishedAt: null, target: 'Ratna', ...more },
});
const said = () => useToastStore.getState().toasts.map(({ kind, title, description }) => [kind, title, description]);

beforeAll(async () => {
  // Loaded before the language is switched, so that the English texts are there when the first
  // toast asks for them.
  await loadDictionary('en');
  useAppStore.setState(({ settings }) => ({ settings: { ...settings, language: 'en' } }));
});

function setup(log: ActivityEntry[] = []) {
  // Has to come before the start: these entries stand for commands that were in the log already.
  setActivity(log);
  onTestFinished(startCommandToasts());
  onTestFinished(() => toast.dismiss());
}

test("a command's end takes the place of its beginning", () => {
  setup();
  addActivity(entry('a', 'received'));
  expect(said()).toEqual([['progress', 'AI: Send a message to Ratna', 'Send message']]);
  addActivity(entry('a', 'succeeded'));
  // Refused at once, with no earlier entry, and still told. Its reason takes the place of the
  // description, while the finished command a keeps a single toast.
  addActivity(entry('b', 'rejected', { type: 'conversation.read', serviceType: 'gone', errorCode: 'rate_limited' }));
  expect(said()).toEqual([
    ['success', 'AI: Send a message to Ratna', 'Send message'],
    ['error', 'AI: Read gone conversation with Ratna', 'Sending limit exceeded'],
  ]);
});

test('names who gave the command, and why it was refused in words', () => {
  setup();
  addActivity(entry('web', 'received', { origin: 'web' }));
  // Came from the web as well, but the member counts for more than the origin. The id belongs to
  // nobody known, so the general word for a member is used.
  addActivity(entry('member', 'rejected', { origin: 'web', actorId: 'somebody', errorCode: 'team_disabled' }));
  expect(said()).toEqual([
    ['progress', 'Dashboard: Send a message to Ratna', 'Send message'],
    ['error', 'Team member: Send a message to Ratna', 'Team access is turned off, or not for this person'],
  ]);
});

// Three separate reasons for silence: old was in the log before the start, list has a type that is
// not told of, and hidden arrives while the lock is on.
test('says nothing of lists, of commands from before the start, or while the application is locked', () => {
  setup([entry('old', 'running')]);
  addActivity(entry('old', 'succeeded'));
  addActivity(entry('list', 'running', { type: 'unread.list' }));
  useAppStore.setState(({ lock }) => ({ lock: { ...lock, locked: true } }));
  addActivity(entry('hidden', 'running'));
  expect(said()).toEqual([]);
});
