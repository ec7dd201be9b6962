// The members of the account's own team, as the account's data names them.
import { attempt } from '../../../../shared/base/attempt';
import type { Logger } from '../../../base/logging/log';
import type { SystemNotificationOptions } from '../../../desktop/notifications/system-notice';
import type { Profile } from '../../../online/account/session/session-record';
import type { TeamText } from '../team-texts';
import type { TeamOwnerStore } from './owner-store';

export type TeamRoster = NonNullable<Profile['team']>;
export type RosterDeps = {
  store: TeamOwnerStore;
  notify: (notice: SystemNotificationOptions) => void;
  showWindow: () => void;
  text: TeamText;
  log: Logger;
};
export type Roster = ReturnType<typeof createRoster>;

const NEW_MEMBER_NOTIFY_MAX = 3;

export function createRoster({ store, notify, showWindow, text, log }: RosterDeps) {
  /** Undefined: not known yet. Null: the account owns no team. */
  let held: TeamRoster | null | undefined;
  /** Those who were members, and are none now. */
  let departed: ReadonlySet<string> = new Set();

  const members = () => held?.members ?? [];
  const name = (id: string) => members().find((member) => member.id === id)?.name || null;

  /** Nobody is new when no roster was ever seen. */
  function tellOfNewMembers() {
    const known = attempt(store.knownMembers, () => null);
    const newcomers = known ? members().filter(({ id }) => !known.includes(id)) : [];
    for (const member of newcomers.slice(0, NEW_MEMBER_NOTIFY_MAX)) {
      const role = text(member.role === 'admin' ? 'roleAdmin' : 'roleAgent');
      const title = text('newMemberTitle', { name: member.name || text('memberFallback'), role });
      notify({ title, body: text('newMemberBody'), onClick: showWindow });
    }
    if (newcomers.length > 0) log.info('anggota tim baru', { count: newcomers.length });
    store.setKnownMembers(members().map(({ id }) => id));
  }

  return Object.freeze({
    get: () => held,
    members,
    name,
    has: (id: string) => members().some((member) => member.id === id),
    hasLeft: (id: string) => departed.has(id),
    /** Answers how many PINs went with members who have left. */
    apply(next: TeamRoster | null): number {
      const former = [...departed, ...members().map(({ id }) => id), ...(store.knownMembers() ?? [])];
      held = next;
      departed = new Set(former.filter((id) => !members().some((member) => member.id === id)));
      if (!store.isReadable()) return 0;
      try {
        const left = store.prune(new Set(members().map(({ id }) => id)));
        if (left.length > 0) {
          log.info('PIN Tampilan Langsung anggota yang tidak ada di roster dihapus', { count: left.length });
        }
        tellOfNewMembers();
        return left.length;
      } catch (err) {
        log.warn('roster tim gagal disimpan', { err });
        return 0;
      }
    },
    forget() {
      held = undefined;
      departed = new Set();
    },
  });
}
