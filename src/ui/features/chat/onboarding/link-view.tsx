// Shows a code with which another device of the account lets this computer in.
import { type FormEvent, useCallback, useEffect, useRef, useState } from 'react';
import { deviceLabelProblem } from '../../../../shared/chat/chat-labels';
import type { HvChatFailure } from '../../../../shared/chat/chat-result';
import type { HvChatLink } from '../../../../shared/chat/hvchat-state';
import { Button } from '../../../kit/controls/button';
import { useAppStore } from '../../../state/store/app-store';
import { type ChatTranslator, useHvChatTranslator } from '../../../texts/chat/chat-translator';
import { useNow } from '../../../texts/clocks';
import { DialogFailure, Hint } from '../pieces/form-rows';
import { QrCode } from '../pieces/qr-code';
import { chatState, type LinkOffer, useHvChatClientStore } from '../store/chat-store';
import { cancelLinkOffer, startLinkOffer } from '../store/link-offer';
import { BackLink } from './back-link';
import { DeviceNameField } from './device-name-field';

const LINK_FAILURE_TEXTS = {
  link_transfer_invalid: 'link.failedTransfer',
  link_register_failed: 'link.failedRegister',
  link_identity_changed: 'link.failedIdentity',
  link_store_failed: 'link.failedStore',
  link_stalled: 'link.stalled',
} as const;

const isRegistering = (link: HvChatLink | null) => link?.state === 'waiting' && link.class === 'link_registering';

export function linkStatusText({ t }: ChatTranslator, link: HvChatLink | null, isExpired: boolean): string {
  if (link?.state === 'completed') return t('link.completed');
  if (isRegistering(link)) return t('link.registering');
  if (isExpired || link?.state === 'expired') return t('link.expired');
  if (link?.state === 'failed') {
    const known = LINK_FAILURE_TEXTS[link.class as keyof typeof LINK_FAILURE_TEXTS];
    return t(known ?? 'link.failed');
  }
  return link?.state === 'waiting' ? t('link.waiting') : '';
}

function timeLeft(until: number, now: number): string {
  const seconds = Math.max(0, Math.floor((until - now) / 1_000));
  return `${Math.floor(seconds / 60)}:${`${seconds % 60}`.padStart(2, '0')}`;
}

function OfferBox({ offer, now }: { offer: LinkOffer; now: number }) {
  const { t } = useHvChatTranslator();
  const hasOwnServer = useAppStore(({ appInfo }) => appInfo.hasOwnServer);
  return (
    <div className="flex flex-col items-center gap-3 rounded-xl border border-line bg-surface p-5 text-center">
      <QrCode value={offer.qr} label={t('link.qrLabel')} />
      <div>
        <p className="text-caption text-muted">{t('link.codeLabel')}</p>
        <p dir="ltr" className="selectable flex gap-3 font-mono font-semibold text-title tabular-nums">
          {offer.code.split(' ').map((group, at) => (
            <span key={at}>{group}</span>
          ))}
        </p>
      </div>
      <Hint>{t('link.expires', { time: timeLeft(offer.expires_at_ms, now) })}</Hint>
      <Hint>{t('link.where')}</Hint>
      {hasOwnServer && <Hint>{t('link.sameServer')}</Hint>}
    </div>
  );
}

function DeviceNameLine({
  name,
  isBusy,
  onRename,
}: {
  name: string;
  isBusy: boolean;
  onRename: (name: string) => void;
}) {
  const { t } = useHvChatTranslator();
  const [draft, setDraft] = useState<string | null>(null); // null: closed
  const [hasEdited, setHasEdited] = useState(false);
  if (draft === null) {
    return (
      <p className="flex items-baseline justify-center gap-2 text-body-sm text-muted">
        <span>
          {t('onboard.deviceName')}: <bdi className="text-foreground">{name}</bdi>
        </span>
        <Button variant="link" size="xs" autoFocus={hasEdited} onClick={() => setDraft(name)}>
          {t('link.rename')}
        </Button>
      </p>
    );
  }
  const problem = deviceLabelProblem(draft);

  function close() {
    setDraft(null);
    setHasEdited(true);
  }
  function save(event: FormEvent) {
    event.preventDefault();
    if (problem || isBusy) return;
    close();
    onRename((draft ?? '').trim());
  }

  return (
    <form onSubmit={save} className="flex flex-col gap-2">
      <DeviceNameField autoFocus value={draft} onChange={setDraft} problem={problem} />
      <div className="flex justify-end gap-2">
        <Button size="sm" onClick={close}>
          {t('common.cancel')}
        </Button>
        <Button size="sm" type="submit" variant="primary" disabled={isBusy || problem !== null}>
          {t('link.renameSave')}
        </Button>
      </div>
    </form>
  );
}

type LinkViewProps = { deviceName: string; onDeviceName: (name: string) => void; onBack: () => void };

export function LinkView({ deviceName, onDeviceName, onBack }: LinkViewProps) {
  const translator = useHvChatTranslator();
  const { t } = translator;
  const offer = useHvChatClientStore((state) => state.linkOffer);
  const link = useHvChatClientStore(({ status }) => status.link);
  const now = useNow(1_000);
  const [isBusy, setIsBusy] = useState(false);
  const [failure, setFailure] = useState<HvChatFailure | null>(null);

  const start = useCallback(async (name: string) => {
    setIsBusy(true);
    setFailure(null);
    const answer = await startLinkOffer(name);
    setIsBusy(false);
    if (!answer.ok) setFailure(answer);
  }, []);

  const firstName = useRef(deviceName.trim());
  useEffect(() => {
    const { linkOffer, status } = chatState();
    const isLive = linkOffer && status.link?.state === 'waiting' && linkOffer.expires_at_ms > Date.now();
    if (!isLive) void start(firstName.current);
  }, [start]);

  const registering = isRegistering(link);
  const isExpired = !registering && offer !== null && offer.expires_at_ms <= now;
  const hasEnded = isExpired || (link !== null && link.state !== 'waiting' && link.state !== 'completed');
  const canRestart = (hasEnded || failure !== null) && !registering;
  const hasStatus = offer !== null || registering || (link !== null && link.state !== 'waiting');

  async function leave() {
    if (await cancelLinkOffer()) onBack();
  }

  return (
    <>
      <BackLink onBack={leave} />
      <div className="text-center">
        <h2 className="font-semibold text-title">{t('link.title')}</h2>
        <p className="mt-1 text-pretty text-body-sm text-muted">{t('link.lead')}</p>
      </div>
      <DeviceNameLine
        name={deviceName}
        isBusy={isBusy}
        onRename={(name) => {
          onDeviceName(name);
          void start(name);
        }}
      />
      <DialogFailure failure={failure?.detail === 'link_registering' ? null : failure} />
      {offer && !hasEnded && !registering && <OfferBox offer={offer} now={now} />}
      <p role="status" className="text-center text-body-sm text-muted empty:hidden">
        {hasStatus && linkStatusText(translator, link, isExpired)}
      </p>
      <div className="flex justify-center gap-2">
        <Button onClick={leave}>{t('link.cancel')}</Button>
        {canRestart && (
          <Button variant="primary" disabled={isBusy} onClick={() => void start(deviceName.trim())}>
            {t(link?.class === 'link_stalled' ? 'link.restart' : 'link.newCode')}
          </Button>
        )}
      </div>
    </>
  );
}
