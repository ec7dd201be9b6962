// What the user should know before a transfer, on either side.
import type { ServiceWarning, TransferMode } from '../../../../../shared/online/transfer-status';
import { Callout } from '../../../../kit/controls/callout';
import { useAppStore } from '../../../../state/store/app-store';
import { useTranslator } from '../../../../texts/ui-translator';

/**
 * Turns warning codes into callouts, in the order of this list and not in the order they come in.
 * A code that is absent from the list is not shown.
 */
const ORDER = [
  'whatsapp_single_session',
  'whatsapp_move',
  'whatsapp_arriving',
  'reverification',
  'network_secrets_missing',
  'syncSender',
  'syncReceiver',
] as const;

type WarningsProps = {
  warnings: readonly ServiceWarning[];
  mode: TransferMode;
  withSync: 'syncSender' | 'syncReceiver';
};

export function TransferWarnings({ warnings, mode, withSync }: WarningsProps) {
  const { t } = useTranslator();
  const isSyncOn = useAppStore(({ sync }) => sync?.enabled === true);
  const moved = withSync === 'syncSender' ? 'whatsapp_move' : 'whatsapp_arriving';
  // The single-session warning fits a copy. For a move it is swapped for the text of the side that
  // is asking, sender or receiver.
  const codes = warnings.map((code) => (code === 'whatsapp_single_session' && mode === 'move' ? moved : code));
  // The set merges repeats, so two services with one code give one callout. With sync off it holds
  // `false`, which matches no code.
  const shown = new Set([...codes, isSyncOn && withSync]);
  return ORDER.filter((code) => shown.has(code)).map((code) => (
    <Callout
      key={code}
      tone={code === 'whatsapp_single_session' || code === 'network_secrets_missing' ? 'warning' : 'neutral'}
    >
      {t(`transfer.warnings.${code}`)}
    </Callout>
  ));
}
