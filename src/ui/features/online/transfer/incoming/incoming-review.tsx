// Shows what a package holds, and asks where each service goes.
import { ArrowDownToLine, ShieldCheck } from 'lucide-react';
import { useState } from 'react';
import { warningsForServiceType } from '../../../../../shared/online/transfer-contract';
import type { IncomingTransfer, TransferredService } from '../../../../../shared/online/transfer-status';
import { Button } from '../../../../kit/controls/button';
import { Callout } from '../../../../kit/controls/callout';
import { LabelledCheckbox } from '../../../../kit/controls/checkbox';
import { SelectField } from '../../../../kit/controls/select-field';
import { Spinner } from '../../../../kit/controls/spinner';
import { ServiceIcon } from '../../../../kit/icons/service-icon';
import { StatusBadge } from '../../../../kit/icons/status-badge';
import { formatBytes } from '../../../../logic/formatters/byte-sizes';
import { toast } from '../../../../logic/toasts/toast-queue';
import { useAppStore } from '../../../../state/store/app-store';
import { useNow } from '../../../../texts/clocks';
import { formatCountdown } from '../../../../texts/time-format';
import { useTranslator } from '../../../../texts/ui-translator';
import { DialogSection } from '../pieces/dialog-section';
import { TransferWarnings } from '../pieces/warnings';
import { errorText, joinNames } from '../transfer-rules';
import { acceptTransfer, closeTransferReview, rejectTransfer } from '../transfer-store';
import { incomingToastId } from '../transfer-toasts';
import { IncomingFrame } from './incoming-frame';
import { buildTransferAcceptInput, transferTargets } from './review-rules';

/**
 * Asks for each arriving service whether it becomes a new one or replaces a local one, then
 * carries out the decision. The raw picks are kept in `choices`, and on every render
 * `buildTransferAcceptInput` checks them against the store and yields the `input` to send and the
 * `replaced` list. Rows, confirmation and accept button go by `replaced` and not by the picks, so
 * what is shown is what would be sent. Accepting and declining both run through `decide`, which
 * holds the busy state and catches errors.
 */
const AS_NEW = 'new';

/**
 * `replaced` covers the whole package, not just this row, so that a row can see what the others
 * have taken.
 */
type IncomingServiceRowProps = {
  service: TransferredService;
  candidates: ReturnType<typeof transferTargets>;
  replaced: ReturnType<typeof buildTransferAcceptInput>['replaced'];
  onChoose: (id: string) => void;
};

function IncomingServiceRow({
  service: { sourceId, type, name, bytes, warnings },
  candidates,
  replaced,
  onChoose,
}: IncomingServiceRowProps) {
  const { t, lang } = useTranslator();
  const options = candidates.map((local) => {
    // A target picked in another row is blocked here, but not in the row that holds it. If row A
    // has taken a service, row B shows it disabled while A still shows it as its value.
    const isTaken = replaced.some((other) => other.id === local.id && other.sourceId !== sourceId);
    // What speaks against the service itself is named first. Being taken by another row is the
    // hint only when nothing else is in the way.
    const obstacle = local.obstacle ?? (isTaken ? 'takenTarget' : null);
    return {
      value: local.id,
      label: t('transfer.incoming.replace', { name: local.name }),
      disabled: obstacle !== null,
      hint: obstacle && t(`transfer.incoming.${obstacle}`),
    };
  });
  // With no local service of this type there is nothing to choose, so a badge takes the place of
  // the select field.
  return (
    <li className="flex items-center gap-3 px-3.5 py-2.5">
      <ServiceIcon type={type} name={name} size={24} />
      <div className="min-w-0 flex-1">
        <p className="truncate font-medium text-body-sm">{name}</p>
        <p className="text-caption text-muted">{formatBytes(bytes, lang)}</p>
      </div>
      {warnings.includes('network_secrets_missing') && (
        <StatusBadge tone="warning">{t('transfer.incoming.noSecrets')}</StatusBadge>
      )}
      {options.length === 0 ? (
        <StatusBadge tone="accent">{t('transfer.incoming.asNew')}</StatusBadge>
      ) : (
        <SelectField
          size="sm"
          className="w-56"
          ariaLabel={t('transfer.incoming.targetFor', { name })}
          value={replaced.find((local) => local.sourceId === sourceId)?.id ?? AS_NEW}
          onChange={onChoose}
          options={[{ value: AS_NEW, label: t('transfer.incoming.asNew') }, ...options]}
        />
      )}
    </li>
  );
}

export function IncomingReview({
  transfer,
  arriving,
}: {
  transfer: IncomingTransfer;
  arriving: readonly TransferredService[];
}) {
  const { t, lang } = useTranslator();
  const { id, from, mode } = transfer;
  // Read live from the store: a service that gets locked or removed while the dialog is open
  // changes the targets and `replaced` on the next render.
  const facts = {
    services: useAppStore((app) => app.services),
    states: useAppStore((app) => app.states),
    lock: useAppStore((app) => app.lock),
  };
  const isSyncOn = useAppStore(({ sync }) => sync?.enabled === true);
  // Source id to the chosen local id, or to `AS_NEW`. A pick may have become impossible since, so
  // read the result from `replaced`, not from here.
  const [choices, setChoices] = useState<ReadonlyMap<string, string>>(new Map());
  const [isConfirmed, setIsConfirmed] = useState(false);
  const [busy, setBusy] = useState<'accept' | 'reject' | null>(null);
  const [failure, setFailure] = useState<unknown>(null);

  // `AS_NEW` needs no case of its own: it is looked up like an id, finds no local service, and so
  // ends as a new one.
  const { input, replaced } = buildTransferAcceptInput(arriving, mode, choices, facts);
  const names = joinNames(
    replaced.map(({ name }) => `“${name}”`),
    lang,
  );
  // The sum over the services comes first. Services of 3000 and 5000 bytes give 8000, and only a
  // sum of 0 falls back to the total of the transfer.
  const size = formatBytes(arriving.reduce((sum, { bytes }) => sum + bytes, 0) || transfer.totalBytes, lang);
  const time = formatCountdown(transfer.expiresAt, useNow(), lang);
  // A failure of this dialog's own attempt goes before the error stored with the transfer. The
  // stored one is hidden while busy, as it belongs to an earlier attempt.
  const error =
    failure !== null ? errorText(t, failure) : !busy && transfer.error && t(`transfer.errors.${transfer.error.code}`);

  // The `catch` turns a rejection into `failure`, so the line after it still runs and the buttons
  // come back. The old failure is cleared first, so that a second try starts without its message.
  async function decide(decision: 'accept' | 'reject', carryOut: () => Promise<void>) {
    setBusy(decision);
    setFailure(null);
    await carryOut().catch(setFailure);
    setBusy(null);
  }
  // Passes along the ids of the services that exist before the import, because afterwards old and
  // new could no longer be told apart by the store alone.
  const accept = () =>
    acceptTransfer(
      id,
      input,
      facts.services.map((service) => service.id),
    );
  // If the rejection fails, the error passes on to `decide`: no toast claims success, and the
  // dialog stays open to show the failure.
  async function decline() {
    await rejectTransfer(id);
    toast.info(t('transfer.incoming.rejected'), { id: incomingToastId(id) });
    closeTransferReview();
  }

  // Both buttons are disabled while either decision runs. Accepting also waits for the
  // confirmation, but only if something is replaced: a package of purely new services can be
  // accepted at once.
  return (
    <IncomingFrame
      tone="accent"
      icon={<ArrowDownToLine />}
      title={t('transfer.incoming.title', { name: from.name })}
      description={t('transfer.incoming.subtitle', { mode: t(`transfer.mode.${mode}`), size, time })}
      actions={
        <>
          <Button disabled={busy !== null} onClick={() => decide('reject', decline)}>
            {busy === 'reject' && <Spinner />}
            {t('transfer.incoming.reject')}
          </Button>
          <Button
            variant="primary"
            disabled={busy !== null || (replaced.length > 0 && !isConfirmed)}
            onClick={() => decide('accept', accept)}
          >
            {busy === 'accept' && <Spinner />}
            {t(busy === 'accept' ? 'transfer.incoming.accepting' : 'transfer.incoming.accept')}
          </Button>
        </>
      }
    >
      <DialogSection title={t('transfer.incoming.services')}>
        <ul className="divide-y divide-line rounded-lg border border-line">
          {arriving.map((service) => (
            <IncomingServiceRow
              key={service.sourceId}
              service={service}
              candidates={transferTargets(service, mode, facts)}
              replaced={replaced}
              onChoose={(localId) => {
                // A new map and not a change in the old one, since React skips the render when the
                // state is still the same object.
                setChoices(new Map(choices).set(service.sourceId, localId));
                // The confirmation names the services to be replaced, so a tick given for the
                // former selection must not count for the new one.
                setIsConfirmed(false);
              }}
            />
          ))}
        </ul>
      </DialogSection>
      {replaced.length > 0 && (
        <div className="rounded-lg bg-danger-soft *:border-danger-line">
          <LabelledCheckbox
            isFramed
            label={t('transfer.incoming.confirmReplace', { names, from: from.name })}
            hint={isSyncOn ? t('transfer.incoming.confirmReplaceSync', { names }) : undefined}
            checked={isConfirmed}
            onChange={setIsConfirmed}
          />
        </div>
      )}
      <TransferWarnings
        warnings={arriving.flatMap(({ type, warnings }) => [...warnings, ...warningsForServiceType(type)])}
        mode={mode}
        withSync="syncReceiver"
      />
      <Callout tone="neutral" icon={<ShieldCheck aria-hidden />}>
        {t('transfer.incoming.safety')}
      </Callout>
      {error && (
        <Callout tone="danger" live>
          {error}
        </Callout>
      )}
    </IncomingFrame>
  );
}
