// The one door for messages of the main window's page. It lets in what comes from that page's own document, has valid
// arguments and is allowed while the application is locked; the features' handlers do the rest.
import * as v from 'valibot';
import type { Page, PageMessage } from '../../../host/api';
import { CoreError, isCoreError } from '../../../shared/base/core-error';
import { createEndings } from '../../../shared/base/endings';
import type { Lang } from '../../../shared/base/language';
import { describeSchemaIssues, isValidationFailure } from '../../../shared/base/schema-problems';
import { INVOKE_ARG_SCHEMAS, SEND_ARG_SCHEMAS } from '../../../shared/bridge/request-arguments';
import { INVOKE_CHANNELS, type InvokeChannel, ipcChannel, SEND_CHANNELS } from '../../../shared/bridge/ui-messages';
import { parseTransferError } from '../../../shared/online/transfer-contract';
import { createQuietLog } from '../../base/limits/quiet-log';
import type { Logger } from '../../base/logging/log';
import { type TextKey, t } from '../../base/texts/texts';
import type { Timers } from '../../base/timing/timers';
import type { InvokeMap, NoticeHandlers } from '../../base/ui-parts/request-handlers';
import { allowedSendWhileLocked, allowedWhileLocked } from './locked-requests';

export type UiRouterDeps = {
  requests: InvokeMap;
  notices: NoticeHandlers;
  /** Also true while the privacy screen may only be left by somebody who proves who they are. */
  isLocked: () => boolean;
  isTrustedUiUrl: (address: string) => boolean;
  lang: () => Lang;
  log: Logger;
  timers: Pick<Timers, 'monotonicMs'>;
};

/** Code that loads at its first use is gone when a newer version was put in place meanwhile. */
const isCodeMissing = (error: unknown) =>
  error instanceof Error && 'code' in error && error.code === 'ERR_MODULE_NOT_FOUND';

type Handler = (...args: readonly unknown[]) => unknown;

export function createUiRouter({ requests, notices, isLocked, isTrustedUiUrl, lang, log, timers }: UiRouterDeps) {
  const quietLog = createQuietLog(log, timers.monotonicMs);
  const ends = createEndings();

  const refusal = (code: string, text: TextKey, detail?: string) =>
    new CoreError(code, t(lang(), text, detail === undefined ? undefined : { detail }));
  const isTrusted = ({ isTopFrame, frame, url }: PageMessage) => isTopFrame && frame !== null && isTrustedUiUrl(url);

  function check(channel: InvokeChannel, message: PageMessage): readonly unknown[] {
    if (!isTrusted(message)) {
      quietLog.warn(`untrusted:${channel}`, `invoke ${channel} dari pengirim tak dikenal ditolak`);
      throw refusal('forbidden', 'err.forbidden');
    }
    const checked = v.safeParse(INVOKE_ARG_SCHEMAS[channel], message.arguments);
    if (!checked.success) {
      quietLog.warn(`invalid:${channel}`, `argumen ${channel} tidak valid ditolak`);
      throw refusal('invalid_argument', 'err.invalidArgument', describeSchemaIssues(checked));
    }
    if (isLocked() && !allowedWhileLocked(channel, checked.output)) {
      quietLog.warn(`locked:${channel}`, `invoke ${channel} ditolak: aplikasi terkunci`);
      throw refusal('locked', 'err.locked');
    }
    return checked.output;
  }

  async function answer(channel: InvokeChannel, message: PageMessage): Promise<unknown> {
    const args = check(channel, message);
    try {
      return await (requests[channel] as Handler)(...args);
    } catch (err) {
      if (isCoreError(err)) throw err;
      if (isValidationFailure(err)) throw refusal('invalid_argument', 'err.invalidArgument', describeSchemaIssues(err));
      const transferError = parseTransferError(err);
      if (transferError) log.info(`handler ${channel} ditolak`, { errorCode: transferError.code });
      else log.error(`handler ${channel} gagal`, { err });
      throw isCodeMissing(err) ? refusal('program_replaced', 'err.programReplaced') : err;
    }
  }

  function take(channel: (typeof SEND_CHANNELS)[number], message: PageMessage) {
    if (!isTrusted(message)) {
      quietLog.warn(`untrusted:${channel}`, `send ${channel} dari pengirim tak dikenal ditolak`);
      return;
    }
    const checked = v.safeParse(SEND_ARG_SCHEMAS[channel], message.arguments);
    if (!checked.success) {
      quietLog.warn(`invalid:${channel}`, `argumen ${channel} tidak valid diabaikan`);
      return;
    }
    if (isLocked() && !allowedSendWhileLocked(channel)) {
      quietLog.warn(`locked:${channel}`, `send ${channel} diabaikan: aplikasi terkunci`);
      return;
    }
    try {
      (notices[channel] as Handler | undefined)?.(...checked.output);
    } catch (err) {
      log.error(`handler ${channel} gagal`, { err });
    }
  }

  return Object.freeze({
    /** Before the page loads, so that no message comes too early. */
    registerUiIpc(page: Pick<Page, 'handleRequest' | 'onMessage'>) {
      for (const channel of INVOKE_CHANNELS) {
        ends.add(page.handleRequest(ipcChannel(channel), (message) => answer(channel, message)));
      }
      for (const channel of SEND_CHANNELS) {
        ends.add(page.onMessage(ipcChannel(channel), (message) => take(channel, message)));
      }
    },
    dispose: ends.endAll,
  });
}
