// The web dashboard has asked for an update: a question to the person, or a countdown that they can stop.
import { Rocket } from 'lucide-react';
import { useEffect, useState } from 'react';
import type { UpdateStatus } from '../../../../shared/online/update-status';
import { Button } from '../../../kit/controls/button';
import { InlineBanner } from '../../../kit/controls/inline-banner';
import { ProgressBar } from '../../../kit/controls/progress-bar';
import { RunningText } from '../../../kit/controls/running-text';
import { Spinner } from '../../../kit/controls/spinner';
import { DialogBody, DialogFooter, focusBox } from '../../../kit/dialogs/dialog';
import { MarkedHeader } from '../../../kit/dialogs/marked-header';
import { ModalDialog } from '../../../kit/dialogs/modal-dialog';
import { toast } from '../../../logic/toasts/toast-queue';
import { useAppStore } from '../../../state/store/app-store';
import { createUiStore } from '../../../state/store/ui-store';
import { useNow } from '../../../texts/clocks';
import { formatDuration, secondsUntil } from '../../../texts/time-format';
import { useTranslator } from '../../../texts/ui-translator';
import { ReleaseNotesList, useReleaseNotes } from './release-notes-dialog';
import { type RemoteChoice, respondRemoteUpdate } from './update-actions';
import { readyToastId, useUpdatesTranslator } from './update-words';

const COUNTDOWN_SECONDS = 30;
/** A key or click that was meant for something else must not restart the application. */
const ARMED_AFTER_MS = 800;
const MOST_ANSWERED = 16;

const useAnsweredRemoteRequests = createUiStore<{ keys: readonly string[] }>({ keys: [] });
const noteAnswered = (key: string) =>
  useAnsweredRemoteRequests.setState(({ keys }) => ({ keys: [...keys, key].slice(-MOST_ANSWERED) }));
const forgetAnswered = (key: string) =>
  useAnsweredRemoteRequests.setState(({ keys }) => ({ keys: keys.filter((known) => known !== key) }));

const requestKey = ({ state, version, remoteRequest }: UpdateStatus) =>
  state === 'downloaded' && version && remoteRequest?.install === 'ask'
    ? `${remoteRequest.requestedAt}|${version}`
    : null;

export function RemoteUpdatePrompt() {
  const { t } = useUpdatesTranslator();
  const status = useAppStore(({ update }) => update);
  const { keys } = useAnsweredRemoteRequests();
  const key = requestKey(status);
  const version = status.version ?? '';
  const notes = useReleaseNotes(version);
  const isOpen = key !== null && !keys.includes(key);
  useEffect(() => {
    if (isOpen) toast.dismiss(readyToastId(version));
  }, [isOpen, version]);

  async function answer(choice: RemoteChoice) {
    if (!key || !isOpen) return;
    noteAnswered(key);
    if (!(await respondRemoteUpdate(choice)) && choice === 'install') forgetAnswered(key);
  }
  return (
    <ModalDialog
      open={isOpen}
      onOpenChange={() => void answer('later')}
      size="sm"
      testId="remote-update"
      onOpenAutoFocus={focusBox}
    >
      <MarkedHeader Icon={Rocket} title={t('remote.title', { version })} description={t('remote.body')} />
      {notes.length > 0 && (
        <DialogBody>
          <ReleaseNotesList notes={notes} isCompact />
        </DialogBody>
      )}
      <DialogFooter>
        <Button variant="ghost" onClick={() => void answer('later')}>
          {t('remote.later')}
        </Button>
        <RestartButton onClick={() => void answer('install')} />
      </DialogFooter>
    </ModalDialog>
  );
}

function RestartButton({ onClick }: { onClick: () => void }) {
  const { t } = useUpdatesTranslator();
  const [isArmed, setIsArmed] = useState(false);
  useEffect(() => {
    const timer = setTimeout(() => setIsArmed(true), ARMED_AFTER_MS);
    return () => clearTimeout(timer);
  }, []);
  return (
    <Button variant="primary" disabled={!isArmed} onClick={onClick}>
      {t('remote.restart')}
    </Button>
  );
}

export function RemoteInstallCountdown() {
  const request = useAppStore(({ update }) => update.remoteRequest);
  const until = request?.install === 'when_idle' ? request.countdownUntil : null;
  return until && <Countdown key={until} until={until} />;
}

function Countdown({ until }: { until: string }) {
  const { t } = useUpdatesTranslator();
  const { lang } = useTranslator();
  const version = useAppStore(({ update }) => update.version) ?? '';
  const [pressed, setPressed] = useState<RemoteChoice | null>(null);
  const seconds = secondsUntil(until, useNow(1_000)) ?? 0;
  const title = t('countdown.title', { version, time: formatDuration(seconds, lang) });
  const [firstTitle] = useState(title);

  async function answer(choice: RemoteChoice) {
    setPressed(choice);
    await respondRemoteUpdate(choice);
    setPressed(null);
  }
  const buttonFor = (choice: RemoteChoice) => ({
    size: 'xs' as const,
    disabled: pressed !== null,
    onClick: () => void answer(choice),
  });
  return (
    <InlineBanner
      role="alert"
      icon={<Rocket aria-hidden />}
      testId="update-countdown"
      actions={
        <>
          <Button {...buttonFor('install')}>
            {pressed === 'install' && <Spinner />}
            {t('countdown.installNow')}
          </Button>
          <Button {...buttonFor('cancel')} variant="primary" aria-label={t('countdown.cancelLabel', { version })}>
            {pressed === 'cancel' && <Spinner />}
            {t('countdown.cancel')}
          </Button>
        </>
      }
    >
      <span className="font-semibold">
        <RunningText>{title}</RunningText>
      </span>{' '}
      <span className="text-muted max-[999px]:hidden">{t('countdown.body')}</span>
      <ProgressBar className="mt-1" value={Math.min(1, seconds / COUNTDOWN_SECONDS)} label={firstTitle} />
    </InlineBanner>
  );
}
