// Knows who is behind each command that runs, and writes down which messages came of it.
import type { SentBy } from '../../../../shared/assistant/command-results';
import type { CommandActor, CommandOrigin } from '../../../../shared/assistant/hub-command';
import type { SentJournal } from './sent-journal';

export type SentByDeps = {
  journal: SentJournal;
  ownerId: () => string | null;
  /** Without members, nobody needs to know who has sent what. */
  hasMembers: () => boolean;
  /** The account owns a team. */
  hasTeam: () => boolean;
};
export type SentByPort = {
  begin(commandId: string, origin: CommandOrigin, member: CommandActor | null): void;
  end(commandId: string): void;
  /** `scope`: where the message's id is unique. */
  record(commandId: string, serviceId: string, rawId: string, scope: string): void;
  lookup(serviceId: string, rawId: string, scope: string): SentBy | null;
};

const MAX_RUNNING = 256;

export function createSentByPort({ journal, ownerId, hasMembers, hasTeam }: SentByDeps): SentByPort {
  const actors = new Map<string, SentBy>();

  return Object.freeze<SentByPort>({
    begin(commandId, origin, member) {
      if (actors.size > MAX_RUNNING) actors.clear();
      const owner = ownerId();
      if (member) actors.set(commandId, { kind: 'member', id: member.id });
      else if (origin === 'ai') actors.set(commandId, { kind: 'ai', id: null });
      else if (owner) actors.set(commandId, { kind: 'owner', id: owner });
    },
    end: (commandId) => void actors.delete(commandId),
    record(commandId, serviceId, rawId, scope) {
      const actor = actors.get(commandId);
      if (actor && hasMembers()) journal.record(serviceId, rawId, actor, scope);
    },
    lookup: (serviceId, rawId, scope) => (hasTeam() ? journal.lookup(serviceId, rawId, scope) : null),
  });
}
