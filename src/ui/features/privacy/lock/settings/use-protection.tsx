// What the switches that protect a service do: on at once, off only with the secret.
import { type ComponentProps, useState } from 'react';
import { Spinner } from '../../../../kit/controls/spinner';
import { Switch } from '../../../../kit/controls/switch';
import { useRunning } from '../../../../kit/controls/use-running';
import { StatusBadge } from '../../../../kit/icons/status-badge';
import { useAppStore } from '../../../../state/store/app-store';
import { useTranslator } from '../../../../texts/ui-translator';
import { protectService } from '../protect-service';
import { type ConfirmPurpose, LockConfirmDialog } from './lock-confirm-dialog';

/**
 * Hands out render functions that share one busy id and one dialog per call of the hook. The
 * caller must render `dialog` itself.
 */
export function useProtection() {
  const { t } = useTranslator();
  const status = useAppStore((state) => state.lock);
  // Used for the switches only while the status carries no `protectedServices`. An empty list
  // there still counts, so it shows all of them off.
  const members = useAppStore((state) => state.settings.lock.services);
  const [busyId, run] = useRunning<string>();
  // Switching off changes nothing yet: it only opens the dialog, and the switch stays on until the
  // store says otherwise.
  const [purpose, setPurpose] = useState<ConfirmPurpose | null>(null);

  return {
    isConfigured: status.configured,
    dialog: <LockConfirmDialog purpose={purpose} status={status} onClose={() => setPurpose(null)} />,
    // The badge tells that a service is locked now, the switch that it is protected; the two can
    // differ.
    badgeOf: (id: string) =>
      status.lockedServices?.includes(id) && <StatusBadge>{t('lock.service.badge')}</StatusBadge>,
    // `label` is spread first, so a caller can't override `checked` or `disabled`.
    switchOf: ({ id, name }: { id: string; name: string }, label: ComponentProps<typeof Switch>) => (
      <>
        {busyId === id && <Spinner className="size-4 text-muted" />}
        <Switch
          {...label}
          checked={(status.protectedServices ?? members).includes(id)}
          disabled={!status.configured || status.locked || busyId !== null}
          onCheckedChange={(isOn) =>
            isOn ? void run(id, () => protectService({ id, name })) : setPurpose({ kind: 'unprotect', id, name })
          }
        />
      </>
    ),
  };
}
