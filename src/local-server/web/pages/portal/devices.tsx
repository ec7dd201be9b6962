// The account's computers.
import { Monitor } from 'lucide-react';
import { cn } from '../../../../ui/kit/controls/class-names';
import { EmptyState } from '../../../../ui/kit/settings-widgets/empty-state';
import { Connection, ServerLost } from '../parts/connection';
import { CARD, Column } from '../parts/page';
import { RemovableRow } from '../parts/removable-row';
import { ask } from '../server';
import { formatTime, texts } from '../texts/texts';
import { useLive } from '../use-live';

export const NoComputer = () => (
  <EmptyState icon={<Monitor />} title={texts.devices.none} body={texts.devices.noneBody} />
);

export function Devices() {
  const { computers, isLost } = useLive();
  return (
    <Column title={texts.nav.devices} intro={texts.devices.intro}>
      {isLost && <ServerLost />}
      {computers?.length === 0 && <NoComputer />}
      <ul className={cn(CARD, 'divide-y divide-line px-5 empty:hidden')}>
        {computers?.map(({ id, name, isOnline, isSignedIn, since }) => (
          <RemovableRow
            key={id}
            name={name}
            label={texts.devices.remove}
            confirmLabel={texts.devices.reallyRemove}
            onRemove={() => ask(`computers/${id}/remove`, {})}
          >
            <Connection isOnline={isOnline} />· {texts.devices[isSignedIn ? 'signedIn' : 'paired'](formatTime(since))}
          </RemovableRow>
        ))}
      </ul>
    </Column>
  );
}
