// The settings of one service. Every control saves by itself, so there is nothing to confirm.

import { Check, LockKeyhole, TriangleAlert } from 'lucide-react';
import { Tabs } from 'radix-ui';
import { Activity, useEffect, useRef, useState } from 'react';
import type { ServiceInstance } from '../../../shared/services/service';
import { ServiceLockScreen } from '../../features/privacy/lock/service-lock-screen';
import { TabList } from '../../kit/controls/arrow-groups';
import { Button } from '../../kit/controls/button';
import { cn } from '../../kit/controls/class-names';
import {
  DialogBody,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogRoot,
  DialogTitle,
} from '../../kit/dialogs/dialog';
import { useLastKnown } from '../../kit/dialogs/use-last-known';
import { ServiceIconTile } from '../../kit/icons/service-icon-tile';
import { closeServiceSettings, useDialogInput } from '../../logic/dialogs/dialog-store';
import { serviceTypeName } from '../../logic/model/names';
import { serviceStatusKey, serviceStatusLabel } from '../../logic/model/service-status';
import { useAppStore } from '../../state/store/app-store';
import { isServiceLocked } from '../../state/store/selectors';
import { useCatalogEntry } from '../../state/store/use-catalog-entry';
import { useTranslator } from '../../texts/ui-translator';
import { useHasUnsavedCode } from './appearance/code-editor-field';
import { TAB_PANELS } from './tab-panels';
import { ADDRESS_PLACE, resolveServiceSettingsTab, SERVICE_SETTINGS_TABS } from './tabs';

/**
 * Reads which service the dialog store asks for, finds that service in the app store, and shows
 * either LockedBox or SettingsBox for it. Being open depends on the service being found, not on
 * the target being set, so an id that is not in services leaves the dialog closed.
 */
export function ServiceSettingsDialog() {
  // The null matters for isGone below: undefined would pass its test against null, and reading
  // target.id would then fail.
  const target = useDialogInput('serviceSettings') ?? null;
  const service = useAppStore(({ services }) => services.find(({ id }) => id === target?.id));
  // False while there is no target, so the effect below has nothing to close then. It looks in
  // servicesBase, not in services: a service missing only from services shuts the dialog through
  // the open prop, without a call to closeServiceSettings.
  const isGone = useAppStore(({ servicesBase }) => target !== null && !servicesBase.some(({ id }) => id === target.id));
  // The dialog still shows them while it fades out.
  const shown = useLastKnown(service);
  // The place is part of the key of SettingsBox. If it fell back to 'general' during the fade, the
  // box would be mounted anew and jump to another tab.
  const place = useLastKnown(target?.focus) ?? 'general';
  // Asked through the store, so locking or unlocking the service swaps the two boxes while the
  // dialog is open.
  const isLocked = useAppStore((state) => shown !== undefined && isServiceLocked(state, shown.id));

  // Closing changes the dialog store, so it has to wait until rendering is over.
  useEffect(() => {
    if (isGone) closeServiceSettings();
  }, [isGone]);

  // The key joins id and place, such as "custom-000001 general". When either changes, SettingsBox
  // is mounted afresh and its tab and focus start over. onOpenChange handles only closing, because
  // opening comes from the dialog store.
  return (
    <DialogRoot open={service !== undefined} onOpenChange={(isOpen) => !isOpen && closeServiceSettings()}>
      {shown && isLocked && <LockedBox service={shown} />}
      {shown && !isLocked && <SettingsBox key={`${shown.id} ${place}`} service={shown} place={place} />}
    </DialogRoot>
  );
}

/**
 * Finds the input within the setting anchored as service.url. It gives undefined without a box and
 * null without a match; the caller treats both as "no field".
 */
const addressField = (box: HTMLElement | null) =>
  box?.querySelector<HTMLInputElement>('[data-setting-anchor="service.url"] input');

/**
 * The place is used twice here: SettingsTabs picks its first tab from it, and the focus handler
 * decides by it whether to go to the address field.
 */
function SettingsBox({ service, place }: { service: ServiceInstance; place: string }) {
  const { t } = useTranslator();
  const box = useRef<HTMLDivElement>(null);
  return (
    <DialogContent
      ref={box}
      size="lg"
      className="h-[min(720px,100vh-88px)]"
      data-testid="service-settings"
      onOpenAutoFocus={(event) => {
        // Without this Radix would choose the first focus itself and compete with the lines below.
        event.preventDefault();
        // The search works only because the tab panels are already in the DOM when the dialog
        // takes focus. For another place, or when no field is found, the box itself gets the
        // focus.
        const field = place === ADDRESS_PLACE ? addressField(box.current) : null;
        (field ?? box.current)?.focus();
        // With the old address selected, the first key typed replaces it.
        field?.select();
      }}
    >
      <ServiceHeader service={service} />
      <SettingsTabs service={service} place={place} />
      <DialogFooter>
        <SavingNote serviceId={service.id} />
        <Button variant="primary" onClick={closeServiceSettings}>
          {t('common.done')}
        </Button>
      </DialogFooter>
    </DialogContent>
  );
}

/**
 * The code editor is the exception to saving by itself, so the note turns into a warning while
 * this service has unsaved code. The status role lets screen readers announce the change. Done is
 * not disabled meanwhile.
 */
function SavingNote({ serviceId }: { serviceId: string }) {
  const { t } = useTranslator();
  const hasUnsavedCode = useHasUnsavedCode(serviceId);
  return (
    <p role="status" className="mr-auto flex items-center gap-1.5 text-caption text-muted">
      {hasUnsavedCode ? (
        <TriangleAlert aria-hidden className="size-4 shrink-0 text-warning" />
      ) : (
        <Check aria-hidden className="size-4 shrink-0 text-success" />
      )}
      {t(hasUnsavedCode ? 'serviceSettings.unsavedCode' : 'serviceSettings.savedAuto')}
    </p>
  );
}

/** Inside the box, so that each opening begins at the place that was asked for. */
function SettingsTabs({ service, place }: { service: ServiceInstance; place: string }) {
  const { t } = useTranslator();
  // The function runs on mounting only. A later change of place takes effect through the key in
  // ServiceSettingsDialog, not through this state.
  const [tab, setTab] = useState(() => resolveServiceSettingsTab(place));
  return (
    <Tabs.Root
      orientation="vertical"
      value={tab}
      onValueChange={(next) => setTab(resolveServiceSettingsTab(next))}
      className="flex min-h-0 flex-1 border-line border-t"
    >
      <TabList
        aria-label={t('serviceSettings.tabsLabel')}
        className="flex w-44 shrink-0 flex-col gap-0.5 overflow-y-auto border-line border-r bg-sunken p-2"
      >
        {SERVICE_SETTINGS_TABS.map((id) => {
          // Each id in SERVICE_SETTINGS_TABS needs an entry in TAB_PANELS, otherwise taking Icon
          // or Panel from it throws.
          const { Icon } = TAB_PANELS[id];
          // The danger tab gets mt-auto, which pushes it to the bottom of the column, away from
          // the others.
          return (
            <Tabs.Trigger
              key={id}
              value={id}
              className={cn(
                'flex h-8.5 shrink-0 items-center gap-2.5 rounded-md px-2.5 text-left font-medium text-body-sm text-muted transition-colors duration-150',
                'hover:bg-hover hover:text-foreground data-[state=active]:bg-selected data-[state=active]:text-foreground',
                id === 'danger' &&
                  'mt-auto text-danger hover:text-danger data-[state=active]:bg-danger-soft data-[state=active]:text-danger',
              )}
            >
              <Icon aria-hidden className="size-4 shrink-0" />
              <span className="truncate">{t(`serviceSettings.tabs.${id}`)}</span>
            </Tabs.Trigger>
          );
        })}
      </TabList>
      {SERVICE_SETTINGS_TABS.map((id) => {
        // forceMount keeps each panel in the DOM, so hidden has to be set by hand. Activity keeps
        // the state and DOM of a hidden panel, such as half-typed text, but takes down its effects
        // until the tab is chosen again.
        const { Panel } = TAB_PANELS[id];
        return (
          <Tabs.Content
            key={id}
            value={id}
            tabIndex={-1}
            forceMount
            hidden={id !== tab}
            className="min-w-0 flex-1 overflow-y-auto py-5 pr-4 pl-6 outline-none [scrollbar-gutter:stable]"
          >
            <Activity mode={id === tab ? 'visible' : 'hidden'}>
              <Panel service={service} />
            </Activity>
          </Tabs.Content>
        );
      })}
    </Tabs.Root>
  );
}

function ServiceHeader({ service }: { service: ServiceInstance }) {
  const translator = useTranslator();
  const entry = useCatalogEntry(service.type);
  const state = useAppStore(({ states }) => states[service.id]);
  const status = serviceStatusLabel(translator, serviceStatusKey(service, state), state);
  // Joined into one line in this order: dialog title, type of service, status. As the dialog's
  // description it is also what screen readers read after the name.
  const facts = [translator.t('serviceSettings.title'), serviceTypeName(translator, entry, service.type), status];
  return (
    <DialogHeader className="flex items-center gap-3.5">
      <ServiceIconTile type={service.type} name={service.name} icon={service.iconDataUrl} size={40} />
      <div className="min-w-0 flex-1">
        <DialogTitle className="truncate">{service.name}</DialogTitle>
        <DialogDescription className="mt-0 truncate">{facts.join(' · ')}</DialogDescription>
      </div>
    </DialogHeader>
  );
}

/** Nothing of a locked service is shown or changed here. */
function LockedBox({ service }: { service: ServiceInstance }) {
  const { t } = useTranslator();
  // Only the name is printed here; the service itself goes to ServiceLockScreen. Once it is
  // unlocked, isLocked in ServiceSettingsDialog turns false and SettingsBox takes the place of
  // this box.
  return (
    <DialogContent size="sm" data-testid="service-settings-locked">
      <DialogHeader>
        <DialogTitle className="flex items-center gap-2">
          <LockKeyhole aria-hidden className="size-4.5 shrink-0 text-muted" />
          {t('serviceSettings.title')} · {service.name}
        </DialogTitle>
        <DialogDescription className="sr-only">
          {t('lock.service.lockedTitle', { name: service.name })}
        </DialogDescription>
      </DialogHeader>
      <DialogBody>
        <ServiceLockScreen service={service} layer="dialog" />
      </DialogBody>
    </DialogContent>
  );
}
