// For all services at once: whether the assistant may read in each, and send.
import { BookOpen, Send } from 'lucide-react';
import { useId } from 'react';
import type { ServiceInstance } from '../../../../shared/services/service';
import { Switch } from '../../../kit/controls/switch';
import { ServiceIconTile } from '../../../kit/icons/service-icon-tile';
import { SettingAnchor } from '../../../kit/settings-widgets/setting-row';
import { SettingsSection } from '../../../kit/settings-widgets/settings-section';
import { updateService } from '../../../logic/actions/services';
import { serviceCanRead, serviceCanSend } from '../../../logic/formatters/capabilities';
import { serviceTypeName } from '../../../logic/model/names';
import { useSendGuardStatus } from '../../../state/live-resources/send-guard-status';
import { useAppStore } from '../../../state/store/app-store';
import { useCatalogEntry } from '../../../state/store/use-catalog-entry';
import { useTranslator } from '../../../texts/ui-translator';

/**
 * Draws a table with one row per stored service and two switches in each, for reading and for
 * sending. The rows take their state from the app store and write each change back through
 * `updateService`, so a switch shows what is stored and no copy is kept here. `usePerMinuteText`
 * supplies the number in the legend above the rows. The settings page shows the table inside
 * `AiPermissionsSection`, while the consent screen puts the bare table in a section of its own.
 * Header and rows are separate grids, and only these shared column widths keep them in line.
 */
const COLUMNS = 'grid grid-cols-[minmax(0,1fr)_56px_84px] items-center justify-items-center gap-x-1 py-2.5 pr-2 pl-4';

/**
 * The anchor id is the same string as the `ai.permissions` search entry in `aiSection`, so the two
 * have to change together.
 */
export function AiPermissionsSection() {
  const { t } = useTranslator();
  return (
    <SettingAnchor id="ai.permissions">
      <SettingsSection
        title={t('settings.ai.permissions')}
        description={t('settings.ai.permissionsBody')}
        info={t('settings.ai.permissionsInfo')}
      >
        <AiPermissionsTable />
      </SettingsSection>
    </SettingAnchor>
  );
}

/** Some services hold the assistant to less than the user's own limit: then "4–10". */
function usePerMinuteText(): string {
  const own = useAppStore(({ settings }) => settings.ai.sendPerMinute);
  // An instance without an AI limit per minute counts with the user's own limit. While there is no
  // status yet, the list is empty.
  const limits = useSendGuardStatus()?.instances.map(({ limits: { ai } }) => ai.minute ?? own) ?? [];
  // With an own limit of 10 and instances at 4 and 10 this gives 4 and 10. If all instances are at
  // 4, it gives 4 and 4, and the text is just "4". The own limit stands in for `most` when the
  // list is empty, because `Math.max()` of nothing is -Infinity.
  const [least, most] = [Math.min(own, ...limits), limits.length > 0 ? Math.max(...limits) : own];
  return least === most ? String(least) : `${least}–${most}`;
}

/** The rows of a `SettingsSection`. */
export function AiPermissionsTable() {
  const { t } = useTranslator();
  // Without services only the header would be left, so both places that show the table check for
  // that first.
  const services = useAppStore((state) => state.services);
  const perMinute = usePerMinuteText();
  return (
    <>
      <div className={`${COLUMNS} text-caption text-muted`}>
        <p className="w-full">{t('settings.ai.sendLegend', { perMinute })}</p>
        <span aria-hidden className="flex items-center gap-1 font-medium">
          <BookOpen className="size-3.5" />
          {t('settings.ai.consentRead')}
        </span>
        <span aria-hidden className="flex items-center gap-1 font-medium">
          <Send className="size-3.5" />
          {t('settings.ai.consentSend')}
        </span>
      </div>
      {services.map((service) => (
        <AiPermissionRow key={service.id} service={service} />
      ))}
    </>
  );
}

/**
 * The send switch also stays for a service that cannot send as long as `ai.send` is on, so that
 * the permission can still be taken back. Once it is off, the "unsupported" text takes its place.
 * Each switch spreads the current `ai` and replaces one field, so the other permission goes along
 * unchanged. The column headings are hidden from screen readers, which is why each switch names
 * both its column and its service.
 */
function AiPermissionRow({ service: { id, type, name, iconDataUrl, ai } }: { service: ServiceInstance }) {
  const translator = useTranslator();
  const { t } = translator;
  const entry = useCatalogEntry(type);
  const typeName = serviceTypeName(translator, entry, name);
  // Ties the read switch to the line under the name, so a screen reader also tells whether reading
  // is full or basic.
  const readId = useId();
  return (
    <div className={COLUMNS}>
      <div className="flex w-full items-center gap-3">
        <ServiceIconTile type={type} name={name} icon={iconDataUrl} size={30} />
        <div className="min-w-0">
          <p className="truncate font-medium text-body-sm">
            {name} {typeName !== name && <span className="ml-1 font-normal text-caption text-subtle">{typeName}</span>}
          </p>
          <p id={readId} className="text-caption text-muted">
            {t(serviceCanRead(entry) ? 'settings.ai.readFull' : 'settings.ai.readBasic')}
          </p>
        </div>
      </div>
      <Switch
        aria-label={`${t('settings.ai.consentRead')} · ${name}`}
        aria-describedby={readId}
        checked={ai.read}
        onCheckedChange={(read) => void updateService(id, { ai: { ...ai, read } })}
      />
      {serviceCanSend(entry) || ai.send ? (
        <Switch
          aria-label={`${t('settings.ai.consentSend')} · ${name}`}
          checked={ai.send}
          onCheckedChange={(send) => void updateService(id, { ai: { ...ai, send } })}
        />
      ) : (
        <span title={t('serviceSettings.aiSendUnsupported')} className="text-center text-micro text-subtle">
          {t('settings.ai.sendUnsupported')}
        </span>
      )}
    </div>
  );
}
