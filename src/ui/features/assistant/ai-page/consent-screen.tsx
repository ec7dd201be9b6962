// Right after pairing: the user decides what the new assistant may do.
import { CircleCheck } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';
import { Button } from '../../../kit/controls/button';
import { Callout } from '../../../kit/controls/callout';
import { SettingsSection } from '../../../kit/settings-widgets/settings-section';
import { useAppStore } from '../../../state/store/app-store';
import { useTranslator } from '../../../texts/ui-translator';
import { AiPermissionsTable } from './ai-permissions';
import { AiSwitch } from './ai-switches';

/**
 * Stands in for the tabs after pairing until the user presses the button at the end. It warns
 * first if services already carry permissions, and names them, then shows the same permission
 * table and forwarding switch as the settings. Those switches save at once, so the button confirms
 * nothing and only calls `onDone`. The names are read straight from the store, without subscribing
 * to it.
 */
const namesWithPermission = () =>
  useAppStore.getState().services.flatMap(({ name, ai }) => (ai.read || ai.send ? name : []));

export function ConsentScreen({ deviceName, onDone }: { deviceName: string; onDone: () => void }) {
  const { t, locale } = useTranslator();
  const hasServices = useAppStore(({ services }) => services.length > 0);
  // Passed as an initializer, so it runs for the first render only. The warning keeps naming the
  // services that had a permission on arrival, even after the user has switched some of them off
  // below. A live list would shrink or vanish while it is being worked through.
  const [carriedOver] = useState(namesWithPermission);
  // The heading has a `tabIndex` of -1, which lets code focus it without making it a stop for the
  // Tab key.
  const title = useRef<HTMLHeadingElement>(null);
  useEffect(() => title.current?.focus(), []); // the field that had the focus is gone
  return (
    <div className="flex animate-dialog-in flex-col gap-5">
      <div>
        <p className="flex items-center gap-1.5 font-medium text-body-sm text-success">
          <CircleCheck aria-hidden className="size-4" />
          {t('settings.ai.paired', { name: deviceName })}
        </p>
        <h3 ref={title} tabIndex={-1} className="mt-1 font-semibold text-title outline-none!">
          {t('settings.ai.consentTitle')}
        </h3>
        <p className="text-body-sm text-muted">
          {t(carriedOver.length > 0 ? 'settings.ai.consentBodyReview' : 'settings.ai.consentBody')}
        </p>
      </div>
      {carriedOver.length > 0 && (
        <div role="status">
          <Callout tone="warning">
            {t('settings.ai.consentCarryover')}{' '}
            <span className="font-semibold text-foreground">{new Intl.ListFormat(locale).format(carriedOver)}</span>
          </Callout>
        </div>
      )}
      <SettingsSection>
        {hasServices ? (
          <AiPermissionsTable />
        ) : (
          <p className="px-4 py-3 text-body-sm text-muted">{t('settings.ai.consentEmpty')}</p>
        )}
      </SettingsSection>
      <SettingsSection title={t('settings.ai.dataTitle')}>
        <AiSwitch setting="forwardIncoming" />
      </SettingsSection>
      <Button variant="primary" className="self-end" onClick={onDone}>
        {t('settings.ai.consentDone')}
      </Button>
    </div>
  );
}
