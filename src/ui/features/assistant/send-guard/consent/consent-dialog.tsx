// Shows a risk, and records that the user has accepted it.
import { TriangleAlert } from 'lucide-react';
import { useId, useState } from 'react';
import { CONSENT_TEXT_VERSIONS, WHATSAPP_POLICY_DEFAULTS } from '../../../../../shared/assistant/automation-policy';
import type { ConsentResult } from '../../../../../shared/assistant/send-guard-status';
import { Button } from '../../../../kit/controls/button';
import { Callout } from '../../../../kit/controls/callout';
import { Checkbox } from '../../../../kit/controls/checkbox';
import { Spinner } from '../../../../kit/controls/spinner';
import { useRunning } from '../../../../kit/controls/use-running';
import { DialogBody, DialogDescription, DialogFooter, DialogHeader, DialogTitle } from '../../../../kit/dialogs/dialog';
import { ModalDialog } from '../../../../kit/dialogs/modal-dialog';
import { toast } from '../../../../logic/toasts/toast-queue';
import { sendGuardResource } from '../../../../state/live-resources/send-guard-status';
import { useAppStore } from '../../../../state/store/app-store';
import { useTranslator } from '../../../../texts/ui-translator';
import { giveSendGuardConsent, type RequestFailure, setSendGuardOptions } from '../guard-actions';
import { type SendGuardTranslator, useSendGuardTranslator } from '../guard-status';
import { type ConsentRequest, endConsent } from './consent-queue';
import { consentTextDigest, consentTexts } from './consent-texts';
import { declineConsent } from './send-switches';

type Failure = Extract<ConsentResult, { ok: false }> | RequestFailure;

const FAILURE_TEXTS = {
  offline: 'consent.offline',
  not_signed_in: 'consent.notSignedIn',
  service_not_found: 'consent.notFound',
  unsupported: 'consent.unsupported',
  error: 'consent.failed',
} as const;

function consentErrorText(failure: Failure, { t }: SendGuardTranslator) {
  const text = t(FAILURE_TEXTS[failure.reason]);
  return failure.reason === 'error' && failure.detail ? `${text} (${failure.detail})` : text;
}

export function ConsentDialog({ request, isOpen }: { request: ConsentRequest; isOpen: boolean }) {
  const { instanceId, kind } = request;
  const translator = useSendGuardTranslator();
  const { t, lang } = translator;
  const cancelLabel = useTranslator().t('common.cancel');
  const name = useAppStore(({ services }) => services.find(({ id }) => id === instanceId)?.name);
  // The figures must not change while the user reads them.
  const [policy] = useState(() => sendGuardResource.get().data?.policy ?? WHATSAPP_POLICY_DEFAULTS);
  const [isTicked, setIsTicked] = useState(false);
  const [failure, setFailure] = useState<Failure | null>(null);
  const [running, run] = useRunning<'accept'>();
  const boxId = useId();
  const texts = consentTexts(kind, translator, policy);
  const isBusy = running !== null;
  const decline = () => void declineConsent(request);

  async function accept() {
    setFailure(null);
    const input = {
      locale: lang,
      textVersion: CONSENT_TEXT_VERSIONS[kind],
      textSha256: await consentTextDigest(texts),
    };
    const result = await giveSendGuardConsent(instanceId, kind, input);
    if (!result.ok) return setFailure(result);
    if (request.thenEnableNewContacts && !(await setSendGuardOptions(instanceId, { newContacts: true })).ok) {
      toast.error(t('instance.actionFailed'));
    }
    toast.success(t('consent.recorded'));
    endConsent(request);
  }

  return (
    <ModalDialog open={isOpen} onOpenChange={decline} dismissible={!isBusy} testId="sendguard-consent-dialog">
      <DialogHeader className="flex items-center gap-3.5">
        <span className="flex size-10 shrink-0 items-center justify-center rounded-lg bg-warning-soft text-warning">
          <TriangleAlert aria-hidden className="size-5" />
        </span>
        <div className="min-w-0">
          <DialogTitle>{texts.title}</DialogTitle>
          {name && <p className="truncate text-body-sm text-muted">{t('consent.service', { name })}</p>}
        </div>
      </DialogHeader>
      <DialogBody className="flex flex-col gap-4">
        <DialogDescription className="mt-0 text-foreground">{texts.body}</DialogDescription>
        {kind === 'wa_send_risk' && (
          <p className="text-body-sm text-muted">{t('consent.assistantLimit', { limit: policy.ai_per_minute })}</p>
        )}
        <label
          htmlFor={boxId}
          className="flex items-start gap-3 rounded-lg border border-line bg-sunken p-3.5 text-body-sm"
        >
          <Checkbox
            id={boxId}
            className="mt-0.5"
            checked={isTicked}
            onCheckedChange={(next) => setIsTicked(next === true)}
          />
          {texts.check}
        </label>
        {failure && (
          <Callout tone="danger" live>
            {consentErrorText(failure, translator)}
          </Callout>
        )}
      </DialogBody>
      <DialogFooter>
        <Button disabled={isBusy} onClick={decline}>
          {cancelLabel}
        </Button>
        <Button
          variant="primary"
          disabled={!isTicked || isBusy}
          aria-busy={isBusy}
          onClick={() => void run('accept', accept)}
        >
          {isBusy && <Spinner />}
          {t('consent.accept')}
        </Button>
      </DialogFooter>
    </ModalDialog>
  );
}
