import { expect, test } from 'vitest';
import type { ProtocolTarget } from '../protocol/protocol';
import { createMainTarget } from './main-target';

const target = (id: string) => ({ id }) as ProtocolTarget;

test('a command that needs another page goes first there, and what waited for the old one follows it', () => {
  const main = createMainTarget();
  const [first, second] = [target('first'), target('second')];
  const done: string[] = [];
  const note = (name: string) => (page: ProtocolTarget) => void done.push(`${name} in ${page.id}`);
  main.whenReady(note('zoom'));
  main.whenReady(() => main.replace({ run: note('load'), fail() {} }));
  main.whenReady(note('mute'));
  main.notePreparing(first);
  expect(done).toEqual([]);
  main.noteReady(first);
  main.notePreparing(second);
  main.noteReady(second);
  main.whenReady(note('reload'));
  expect(done).toEqual(['zoom in first', 'load in second', 'mute in second', 'reload in second']);
});

test('a page that has gone stays so, whatever the browser still tells of it', () => {
  const main = createMainTarget();
  const failures: string[] = [];
  const fail = ({ message }: Error) => void failures.push(message);
  const run = () => void failures.push('it has run');
  main.whenReady(run, fail);
  main.end();
  main.notePreparing(target('late'));
  main.noteReady(target('late'));
  main.whenReady(run, fail);
  expect([main.isGone, main.target, failures]).toEqual([true, null, ['the page is gone', 'the page is gone']]);
});
