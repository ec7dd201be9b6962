// The devices of the account. One that holds its identity key can link and remove others.
import { Laptop, Smartphone } from 'lucide-react';
import { useEffect } from 'react';
import type { HvChatDeviceView } from '../../../../shared/chat/chat-records';
import { Button } from '../../../kit/controls/button';
import { Callout } from '../../../kit/controls/callout';
import { useHvChatTranslator } from '../../../texts/chat/chat-translator';
import { fullDateTime } from '../format/chat-dates';
import { CheckedName } from '../pieces/checked-name';
import { Hint, SectionHead } from '../pieces/form-rows';
import { loadDevices } from '../store/account-data';
import { useHvChatClientStore } from '../store/chat-store';
import { openChatDialog } from '../store/notices';
import { LinkCodeEntry } from './link-code-entry';

/**
 * The device in use never gets a remove button, whatever `canRemove` says, and it shows
 * 'settings.thisDevice' in place of the date.
 */
function DeviceRow({ device, canRemove }: { device: HvChatDeviceView; canRemove: boolean }) {
  const { t, lang } = useHvChatTranslator();
  const { label, is_self: isSelf, added_at_ms } = device;
  // Goes by the label alone, in any case and anywhere in it: "My iPhone" gets the phone icon, and
  // a label without a match gets the laptop. Nothing but the icon depends on it.
  const Icon = /hp|phone|android/i.test(label) ? Smartphone : Laptop;
  return (
    <li className="flex items-center gap-3">
      <Icon aria-hidden className="size-5 shrink-0 text-muted" />
      <span className="min-w-0 flex-1">
        <span className="flex items-center text-body-sm">
          <CheckedName name={label} badge="text" className="truncate" />
        </span>
        <span className="text-caption text-muted">
          {isSelf ? t('settings.thisDevice') : t('settings.addedAt', { date: fullDateTime(lang, added_at_ms) })}
        </span>
      </span>
      {!isSelf && canRemove && (
        <Button size="sm" onClick={() => openChatDialog({ type: 'revokeDevice', device })}>
          {t('settings.revoke')}
        </Button>
      )}
    </li>
  );
}

/**
 * Asks for the devices on mount and draws them from the store. `canManage` decides both whether
 * the others can be removed and whether a code can be entered or a warning stands in its place.
 */
export function DevicesTab() {
  const { t } = useHvChatTranslator();
  // May be unset before the list has loaded; the heading then stands over an empty list.
  const devices = useHvChatClientStore((state) => state.devices);
  // Only an explicit `false` locks the tab, the same test that the device alert uses.
  const canManage = useHvChatClientStore(({ status }) => status.holdsAik !== false);
  // `void` drops what loadDevices returns, because an effect may return only a cleanup function or
  // nothing. The empty list of dependencies makes it run on mount, not on each render.
  useEffect(() => void loadDevices(), []);
  return (
    <>
      <SectionHead>{t('settings.devicesHead')}</SectionHead>
      <ul className="flex flex-col gap-3">
        {devices?.map((device) => (
          <DeviceRow key={device.device_id} device={device} canRemove={canManage} />
        ))}
      </ul>
      <SectionHead>{t('settings.linkHead')}</SectionHead>
      {canManage ? (
        <>
          <Hint>{t('settings.linkHint')}</Hint>
          <LinkCodeEntry />
        </>
      ) : (
        <Callout tone="warning">{t('settings.linkNoAik')}</Callout>
      )}
    </>
  );
}
