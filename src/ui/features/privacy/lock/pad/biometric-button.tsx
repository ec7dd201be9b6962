// Offers the system's biometrics in place of the secret.
import { Fingerprint, ScanFace } from 'lucide-react';
import type { BiometricKind } from '../../../../../shared/privacy/lock-status';
import { Button } from '../../../../kit/controls/button';
import { Spinner } from '../../../../kit/controls/spinner';
import { useTranslator } from '../../../../texts/ui-translator';
import { biometricLabel } from './answer-mappers';

/**
 * Anything but a fingerprint kind, null included, gets the face icon.
 */
export const BiometricIcon = ({ kind }: { kind: BiometricKind | null }) =>
  kind === 'touch_id' ? <Fingerprint aria-hidden className="size-4" /> : <ScanFace aria-hidden className="size-4" />;

export type BiometricButtonProps = {
  kind: BiometricKind | null;
  isBusy: boolean;
  /**
   * A compact pad leaves out the line about typing that otherwise appears while the prompt is
   * open.
   */
  isCompact: boolean;
  onClick: () => void;
};

/**
 * While a prompt is open the button is disabled, so a click cannot start a second one, and a
 * spinner takes the icon's place. Icon and label both follow from the kind, with a general label
 * for null.
 */
export function BiometricButton({ kind, isBusy, isCompact, onClick }: BiometricButtonProps) {
  const { t } = useTranslator();
  const method = biometricLabel(t, kind);
  return (
    <div className="w-full max-w-63">
      <Button variant="accent" className="w-full" disabled={isBusy} onClick={onClick}>
        {isBusy ? <Spinner /> : <BiometricIcon kind={kind} />}
        {t(isBusy ? 'lock.biometric.waiting' : 'lock.biometric.use', { method })}
      </Button>
      {isBusy && !isCompact && (
        <p className="mt-1.5 text-caption text-muted">{t('lock.biometric.typeAfter', { method })}</p>
      )}
    </div>
  );
}
