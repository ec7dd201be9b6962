// This computer's fingerprint, for the other computer to be compared with.
import { ArrowLeftRight, Check, LockKeyhole } from 'lucide-react';
import { Button } from '../../../../kit/controls/button';
import { InfoTip } from '../../../../kit/controls/info-tip';
import { Spinner } from '../../../../kit/controls/spinner';
import { StatusBadge } from '../../../../kit/icons/status-badge';
import { CopyButton } from '../../../../kit/settings-widgets/copy-button';
import { SettingsSection } from '../../../../kit/settings-widgets/settings-section';
import { useTranslator } from '../../../../texts/ui-translator';
import { FingerprintText } from '../pieces/fingerprint-text';
import { openTransferSend, useTransferStore } from '../transfer-store';

/**
 * Shows this computer's own fingerprint, with a badge for its registration and the button that
 * opens the send dialog. Everything about the key comes from the transfer status in the store, and
 * the card changes nothing there itself. Whether sending is possible is the caller's decision and
 * does not depend on the key here.
 */
export function TransferDeviceCard({ canSend }: { canSend: boolean }) {
  const { t } = useTranslator();
  // Three cases must stay apart: undefined while there is no status yet, which draws a grey
  // placeholder; null when the status says there is no key, which draws a text; and a key object,
  // which draws the fingerprint and the copy button. A plain truthiness test would merge the first
  // two.
  const key = useTransferStore(({ status }) => status?.deviceKey);
  // Without a key this is null or undefined, and the section gets no badge. An unregistered key
  // shows a spinner in place of the check mark.
  const badge = key && (
    <StatusBadge tone={key.registered ? 'success' : 'info'}>
      {key.registered ? <Check aria-hidden /> : <Spinner />}
      {t(key.registered ? 'transfer.device.registered' : 'transfer.device.pending')}
    </StatusBadge>
  );
  return (
    <SettingsSection title={t('transfer.device.title')} action={badge}>
      <div className="flex flex-col gap-1.5 p-4">
        <div className="flex items-center gap-1 text-caption text-muted">
          {t('transfer.device.fingerprint')}
          <InfoTip label={t('transfer.device.fingerprint')} content={t('transfer.device.fingerprintInfo')} />
        </div>
        {key === undefined && <div aria-hidden className="h-7 w-64 rounded-md bg-pressed" />}
        {key === null && <p className="font-medium text-body-sm">{t('transfer.device.none')}</p>}
        {key && <FingerprintText value={key.fingerprint} size="lg" />}
        <p className="text-caption text-muted">{t('transfer.device.body')}</p>
      </div>
      <div className="flex flex-wrap items-center gap-2 px-4 py-3">
        <Button variant="primary" size="sm" disabled={!canSend} onClick={() => openTransferSend()}>
          <ArrowLeftRight aria-hidden />
          {t('transfer.device.sendCta')}
        </Button>
        {key && (
          <CopyButton
            text={key.fingerprint}
            label={t('transfer.device.copy')}
            copiedLabel={t('transfer.device.copied')}
          />
        )}
        <p className="ml-auto flex items-center gap-1.5 text-caption text-muted">
          <LockKeyhole aria-hidden className="size-3.5" />
          {t('transfer.device.localOnly')}
        </p>
      </div>
    </SettingsSection>
  );
}
