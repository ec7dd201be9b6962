// A computer's services with their unread counts.
import type { InventoryService } from '../../contract';
import { texts } from '../texts/texts';
import { ListRow, PANE_HEAD } from './list-row';

export type ServiceListProps = { services: InventoryService[]; chosen?: string; onChoose: (account: string) => void };

export const ServiceList = ({ services, chosen, onChoose }: ServiceListProps) => (
  <section className="flex min-h-0 min-w-0 flex-col">
    <h2 className={`${PANE_HEAD} font-semibold`}>{texts.dashboard.services}</h2>
    {services.length === 0 && <p className="p-5 text-muted">{texts.dashboard.noServices}</p>}
    <ul className="overflow-auto p-2">
      {services.map(({ account, name, unread, logged_in }) => (
        <ListRow
          key={account}
          name={name}
          detail={logged_in === false ? texts.dashboard.signedOut : null}
          unread={unread}
          isChosen={account === chosen}
          onChoose={() => onChoose(account)}
        />
      ))}
    </ul>
  </section>
);
