// The guarded way into the user's own browser. A service that runs through a network profile asks first: the browser
// would show the site the address that the profile hides.
import type { Dialogs, Host, Shell, Window } from '../../../host/api';
import { APP_NAME } from '../../../shared/base/identifiers';
import type { Lang } from '../../../shared/base/language';
import { TOAST_COPY_TEXT_MAX, type ToastMessage } from '../../../shared/bridge/ui-messages';
import { isHttpUrl } from '../../base/addresses/address-policy';
import { createQuietLog } from '../../base/limits/quiet-log';
import { SlidingWindowLimiter } from '../../base/limits/sliding-window-limiter';
import type { Logger } from '../../base/logging/log';
import { t } from '../../base/texts/texts';
import type { Timers } from '../../base/timing/timers';
import { type DialogGate, dialogGateClosed, showGatedDialog } from '../../services/permissions/gated-dialog';

const MAX_OPENINGS = 5;
const PERIOD_MS = 10_000;
const LONGEST_SHOWN_ADDRESS = 300;

const CHOICES = ['copy', 'open', 'cancel'] as const;
type Choice = (typeof CHOICES)[number];

export type ExternalLinksDeps = {
  shell: Pick<Shell, 'openExternal'>;
  clipboard: Host['clipboard'];
  dialogs: Pick<Dialogs, 'messageBox'>;
  parentWindow: () => Window | null;
  gate: DialogGate;
  hasNetworkProfile: (serviceId: string) => boolean;
  notifyUser: (toast: ToastMessage) => void;
  lang: () => Lang;
  log: Logger;
  timers: Pick<Timers, 'monotonicMs'>;
};

export function createExternalLinks(deps: ExternalLinksDeps) {
  const { shell, clipboard, dialogs, parentWindow, gate, hasNetworkProfile, lang, log, timers } = deps;
  const limiter = new SlidingWindowLimiter(MAX_OPENINGS, PERIOD_MS);
  const quietLog = createQuietLog(log, timers.monotonicMs);
  /** By service, until the application closes. */
  const remembered = new Map<string, Choice>();
  let isAsking = false;

  // The address may hold a sign-in, so no log names it.
  function openNow(address: string) {
    if (!limiter.tryTake('browser', timers.monotonicMs())) {
      quietLog.warn('limit', 'pembukaan tautan di browser dibatasi (terlalu sering)');
      return;
    }
    shell.openExternal(address, { isPatient: true }).catch((err) => {
      log.warn('gagal membuka browser', { err });
      const copyText = address.length <= TOAST_COPY_TEXT_MAX ? address : undefined; // a cut one leads nowhere
      deps.notifyUser({ kind: 'error', message: t(lang(), 'toast.noBrowser'), ...(copyText && { copyText }) });
    });
  }

  const ask = (address: string, id: string) =>
    showGatedDialog(gate, id, (signal) => {
      const text = (key: Parameters<typeof t>[1]) => t(lang(), key);
      const isLong = address.length > LONGEST_SHOWN_ADDRESS;
      const shown = isLong ? `${address.slice(0, LONGEST_SHOWN_ADDRESS)}…` : address;
      return dialogs.messageBox(
        {
          type: 'warning',
          title: APP_NAME,
          message: text('external.message'),
          detail: t(lang(), 'external.detail', { url: shown }),
          buttons: [text('external.copy'), text('external.open'), text('external.cancel')],
          defaultButton: CHOICES.indexOf('copy'),
          cancelButton: CHOICES.indexOf('cancel'),
          plainButtons: true,
          checkbox: { label: text('external.remember'), isChecked: false },
          signal,
        },
        parentWindow() ?? undefined,
      );
    });

  async function choose(address: string, id: string): Promise<Choice> {
    const known = remembered.get(id);
    if (known) return known;
    if (isAsking) return 'cancel';
    isAsking = true;
    try {
      const answer = await ask(address, id);
      if (!answer) log.info('konfirmasi tautan luar dibatalkan: terkunci atau Layar Privasi', { id });
      const choice = CHOICES[answer?.button ?? -1] ?? 'cancel';
      if (answer?.isChecked && choice !== 'cancel') remembered.set(id, choice);
      return choice;
    } finally {
      isAsking = false;
    }
  }

  async function openAfterQuestion(address: string, id: string) {
    const choice = await choose(address, id);
    if (choice === 'open') openNow(address);
    if (choice === 'copy') clipboard.writeText(address);
  }

  /** `serviceId`: whose page wants it; null for the application itself. */
  return (address: string, serviceId: string | null): void => {
    if (!isHttpUrl(address) || (serviceId !== null && dialogGateClosed(gate, serviceId))) return;
    if (serviceId === null || !hasNetworkProfile(serviceId)) openNow(address);
    else openAfterQuestion(address, serviceId).catch((err) => log.warn('dialog tautan luar gagal', { err }));
  };
}
