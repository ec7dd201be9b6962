// Carries out the five commands that act on the application itself.
import * as v from 'valibot';
import type { WebOnlyCommandType } from '../../../../shared/assistant/command-types';
import type { CommandOutcome } from '../../../../shared/assistant/hub-command';
import { APP_UPDATE_REPLY_TIMEOUT_MS, AppUpdateResultSchema } from '../../../../shared/online/hub-frames';
import type { WebDispatchDeps } from '../../../online/hub/remote-commands';
import { beginStep, type CommandJob } from './command-job';
import type { DispatcherDeps } from './dispatcher-deps';
import { detailOf, failuresIn } from './failures';
import { toJsonSafe } from './json-safe';
import type { Permission } from './origin-checks';

/**
 * Five seconds on top of the shared reply timeout. The command's own expiry can still cut the wait
 * shorter.
 */
const APP_UPDATE_WAIT_MS = APP_UPDATE_REPLY_TIMEOUT_MS + 5_000;

const success = (result: unknown): CommandOutcome => ({ ok: true, result });

export function createDashboardCommands({ ports, lang, timers, log }: DispatcherDeps) {
  const fail = failuresIn(lang);

  async function runAppUpdate(job: CommandJob, web: WebDispatchDeps, { payload }: Permission) {
    const step = beginStep(job, timers, (signal) => web.appUpdate(payload, signal));
    // Whichever limit comes first wins: a command with 3 seconds left on the hub's clock waits 3
    // seconds, not the full APP_UPDATE_WAIT_MS.
    const end = await step.waitFor(Math.min(APP_UPDATE_WAIT_MS, job.command.expiresAtMs - ports.clock.hubNow()));
    if (end.state === 'late') {
      step.timeOut('batas waktu app.update habis');
      return fail('timeout', 'res.timeout');
    }
    if (end.state === 'threw') {
      log.warn('app.update gagal', { err: end.error });
      return fail('failed', 'res.updateFailed', detailOf(end.error));
    }
    // What the updater returns is checked like foreign input. safeParse reports a mismatch instead
    // of throwing, so a missing or malformed answer becomes a failed outcome with its own message.
    const read = v.safeParse(AppUpdateResultSchema, end.value);
    return read.success
      ? success(read.output)
      : fail('failed', 'res.invalidResult', { detail: 'bukan AppUpdateResult' });
  }

  return async function runWebOnly(
    job: CommandJob,
    type: WebOnlyCommandType,
    check: Permission,
  ): Promise<CommandOutcome> {
    // Fetched anew for each command, so web control that is gone by now is answered with a
    // refusal.
    const web = ports.web();
    if (!web) return fail('web_control_disabled', 'res.webControlDisabled');
    try {
      switch (type) {
        case 'service.reload':
          // The assertion relies on the permission check having resolved an instance for this
          // type.
          web.reloadService(check.instance!.id);
          return success({ reloaded: true });
        case 'app.lock':
          return web.lockApp() ? success({ locked: true }) : fail('lock_not_configured', 'res.lockNotConfigured');
        case 'ai.set_paused':
          // A literal true pauses, and any other value resumes. The reply carries what setAiPaused
          // returns, not what was asked for.
          return success({ ai_paused: web.setAiPaused(check.payload['paused'] === true) });
        case 'app.status':
          return success(toJsonSafe(web.appStatus()));
        case 'app.update':
          // The await matters: without it a rejection would leave the function past the catch
          // below.
          return await runAppUpdate(job, web, check);
      }
    } catch (err) {
      log.warn('perintah dasbor gagal', { type, err });
      return fail('failed', type === 'service.reload' ? 'res.reloadFailed' : 'res.failed', detailOf(err));
    }
  };
}
