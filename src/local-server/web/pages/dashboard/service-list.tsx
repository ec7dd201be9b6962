// A computer's services with their unread counts.
import type { InventoryService, OwnCall } from '../../contract';
import { texts } from '../texts/texts';
import { ListRow, PANE_HEAD } from './list-row';

export type ServiceListProps = {
  services: InventoryService[];
  /** The most urgent first. */
  calls: OwnCall[];
  chosen?: string;
  onChoose: (account: string) => void;
};

function callText(calls: OwnCall[], account: string): string | null {
  const call = calls.find((one) => one.account === account && one.state !== 'ended');
  if (!call) return null;
  const words = texts.dashboard.calls;
  const state = call.state === 'active' ? words.active : words.ringing[call.kind];
  return call.caller ? `${state} · ${call.caller}` : state;
}

export const ServiceList = ({ services, calls, chosen, onChoose }: ServiceListProps) => (
  <section className="flex min-h-0 min-w-0 flex-col">
    <h2 className={`${PANE_HEAD} font-semibold`}>{texts.dashboard.services}</h2>
    {services.length === 0 && <p className="p-5 text-muted">{texts.dashboard.noServices}</p>}
    <ul className="overflow-auto p-2">
      {services.map(({ account, name, unread, logged_in }) => (
        <ListRow
          key={account}
          name={name}
          detail={callText(calls, account) ?? (logged_in === false ? texts.dashboard.signedOut : null)}
          unread={unread}
          isChosen={account === chosen}
          onChoose={() => onChoose(account)}
        />
      ))}
    </ul>
  </section>
);
