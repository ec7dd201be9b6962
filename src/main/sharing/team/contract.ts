// What the rest of the application may ask of team access.

import type { Unsubscribe } from '../../../shared/base/event';
import type { InventoryTeam } from '../../../shared/online/inventory';
import type { TeamCommands } from '../../assistant/commands/dispatcher/dispatcher-deps';
import type { SentByPort } from '../../assistant/commands/executor/executor-deps';
import type { EventSource } from '../../base/ui-parts/event-sources';
import type { Answering } from '../../base/ui-parts/requests-from';
import type { LiveViewMemberPort } from '../live-view/member-port';

export type TeamService = Answering<'team'> &
  TeamCommands & {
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
