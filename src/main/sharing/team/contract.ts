// What the rest of the application may ask of team access.
import type { CommandActor } from '../../../shared/assistant/hub-command';
import type { Unsubscribe } from '../../../shared/base/event';
import type { InventoryTeam } from '../../../shared/online/inventory';
import type { EventSource } from '../../base/ui-parts/event-sources';
import type { Answering } from '../../base/ui-parts/requests-from';
import type { LiveViewMemberPort } from '../live-view/member-port';
import type { SentByPort } from './sent-by/sent-by-port';

export type TeamService = Answering<'team'> & {
  /** Null when this member's commands are taken. */
  commandGate(actor: CommandActor): 'team_disabled' | null;
  /** These two are missing as long as there is no team. */
  readonly sentBy?: SentByPort | undefined;
  readonly liveViewMember?: LiveViewMemberPort | undefined;
  /** Null for somebody who is not in the account's own team. */
  memberName(id: string): string | null;
  /** Live view may have to let somebody in or out. */
  onMemberAccessChange(listener: () => void): Unsubscribe;
  readonly onChange: EventSource<'team:changed'>;
  /** What the hub is told. */
  inventoryTeam(): InventoryTeam | null;
  onInventoryChange(listener: () => void): Unsubscribe;
  /** PINs, the journal of senders and the panel's sign-in. The switch stays. */
  clearLocalData(): Promise<void>;
  start(): void;
  stop(): Promise<void>;
};
