// Whether other people use this computer, too. One of them could hold the server's port while nothing of its owner runs.
import { readFileSync } from 'node:fs';
import { attempt } from '../../shared/base/attempt';

/** What Linux systems give to people, also with homes that can be carried about. The rest are programs. */
const PEOPLE = { from: 1_000, to: 60_513 };
const NO_SHELL = /\/(nologin|false)$/;
/** Users whom a company's directory knows stand in no list. */
const DIRECTORY = /^passwd:.*\b(sss|ldap|winbind|nis|nisplus)\b/m;

export type UserLists = { users: string; sources: string };

export const hasOtherPeople = ({ users, sources }: UserLists, ownUser: number) =>
  DIRECTORY.test(sources) ||
  users.split('\n').some((line) => {
    const [name, , user, , , , shell = ''] = line.split(':');
    const id = Number(user);
    return name && id !== ownUser && id >= PEOPLE.from && id <= PEOPLE.to && !NO_SHELL.test(shell);
  });

/** When in doubt, yes. Elsewhere than on Linux no user is kept from another's server. */
export function isSharedComputer(): boolean {
  if (process.platform !== 'linux') return false;
  const sources = attempt(
    () => readFileSync('/etc/nsswitch.conf', 'utf8'),
    () => '', // some systems have none
  );
  return attempt(
    () => hasOtherPeople({ users: readFileSync('/etc/passwd', 'utf8'), sources }, process.getuid!()),
    () => true,
  );
}
