import { expect, test } from 'vitest';
import { hasOtherPeople } from './other-people';

const SYSTEM = `root:x:0:0:root:/root:/bin/bash
sync:x:4:65534:sync:/bin:/bin/sync
nobody:x:65534:65534:nobody:/nonexistent:/usr/sbin/nologin
budi:x:1000:1000:Budi,,,:/home/budi:/bin/bash
`;
const FILES = 'passwd:         files systemd\ngroup: files sss\n';

test.each<[string, string, string, number, boolean]>([
  ['one person, who is not the other of themselves', SYSTEM, FILES, 1_000, false],
  ['a second person', `${SYSTEM}rina:x:1001:1001::/home/rina:/bin/zsh\n`, FILES, 1_000, true],
  ['a program with a high number', `${SYSTEM}backup:x:1002:1002::/:/usr/sbin/nologin\n`, FILES, 1_000, false],
  ['root beside a person', SYSTEM, FILES, 0, true],
  ['a company whose people stand in no list', SYSTEM, 'passwd: files sss\n', 1_000, true],
])('%s', (_, users, sources, ownUser, isShared) => {
  expect(hasOtherPeople({ users, sources }, ownUser)).toBe(isShared);
});
