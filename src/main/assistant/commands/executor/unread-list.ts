// Counts what is unread in each service, with its chats where those are asked for and allowed.
import { UnreadListPayloadSchema } from '../../../../shared/assistant/command-payloads';
import {
  MAX_UNREAD_CHATS,
  MAX_UNREAD_COUNT,
  type UnreadListResult,
  UnreadListResultSchema,
} from '../../../../shared/assistant/command-results';
import type { ServiceInstance } from '../../../../shared/services/service';
import { clampUnread } from '../../../../shared/services/title-unread';
import { getDefinition } from '../../../services/catalog/catalog';
import type { ServiceAdapter } from '../../automation/adapter';
import { DiagRecorder } from '../../automation/diag-recorder';
import { isAutomationError, throwIfAborted } from '../../automation/errors';
import { cleanString } from '../../automation/text-rules';
import { type UnreadFound, unreadInReading } from '../../automation/unread-chats';
import type { AutomationFrame } from './automation-frame';
import { type CommandSteps, checkPayload } from './command-steps';
import { isNamedBy, permissionsOf } from './exec-request';
import type { CommandRun, ExecutorDeps } from './executor-deps';
import { codeOf } from './failure-rules';

const PASSIVE_READ_MS = 5_000;
const NAME_MAX = 128;

type Chats = Pick<UnreadListResult['services'][number], 'chats' | 'chats_missing' | 'chats_skipped'>;

const asResult = ({ chats, missing }: UnreadFound): Chats => ({
  chats,
  ...(missing > 0 && { chats_missing: Math.min(missing, MAX_UNREAD_COUNT) }),
});

const displayName = ({ name, type }: ServiceInstance) =>
  [name, getDefinition(type)?.name, type].map((one) => cleanString(one, NAME_MAX)).find(Boolean) ?? 'Layanan';

export function createUnreadList(deps: ExecutorDeps, steps: CommandSteps, frame: AutomationFrame) {
  const { registry, runtime, views, adapters, createDriver, now, log } = deps;

  /** The user is working in the page, so it is only looked at: no lock, no lease, no scrolling. */
  async function readPassively(run: CommandRun, service: ServiceInstance, adapter: ServiceAdapter): Promise<Chats> {
    const page = views.pageOf(service.id);
    const signal = AbortSignal.any([run.signal, AbortSignal.timeout(PASSIVE_READ_MS)]);
    try {
      const context = frame.contextOf(service, { signal, deadline: Math.min(run.deadline, now() + PASSIVE_READ_MS) });
      const list = page && (await adapter.readChatList?.(createDriver(page, service.id), context));
      if (list?.login === 'logged_out') return { chats_skipped: 'not_logged_in' };
      const isShown = list && (list.rowsSeen > 0 || (list.listShown && list.painted));
      const summarize = adapter.summarizeUnread;
      if (summarize && isShown && list.login === 'logged_in' && !list.searching) {
        return asResult(unreadInReading(list, { summarize, type: service.type }, MAX_UNREAD_CHATS));
      }
    } catch (error) {
      throwIfAborted(run.signal);
      log.debug('daftar chat tidak terbaca secara pasif', { id: service.id, errorCode: codeOf(error) });
    }
    return { chats_skipped: 'in_use' };
  }

  return async function unreadList(run: CommandRun): Promise<UnreadListResult> {
    const { request } = run;
    const { include_chats: includesChats } = checkPayload(UnreadListPayloadSchema, request.payload);
    let hasFailedRead = false;

    /** One service that fails does not cost the others. */
    async function readInFrame(service: ServiceInstance, adapter: ServiceAdapter): Promise<Chats> {
      const diag = new DiagRecorder(adapter.selectorVersion ?? '', 'unread_list');
      let hasReachedPage = false;
      let code: string | null = null;
      try {
        const found = await frame.withDriver(run, {
          service,
          diag,
          command: { onRestricted: steps.restrictionSink(service.id) },
          work(driver, context) {
            hasReachedPage = true;
            const mayScroll = () => !views.isInUse(service.id);
            return adapter.listUnreadChats!(driver, { limit: MAX_UNREAD_CHATS, mayScroll }, context);
          },
        });
        return asResult(found);
      } catch (error) {
        code = isAutomationError(error) ? error.code : 'failed';
        log.debug('daftar chat belum dibaca tidak terbaca', { id: service.id, errorCode: codeOf(error) });
        return {};
      } finally {
        if (hasReachedPage) {
          steps.recordHealth(service, code, diag.toDiag());
          if (!hasFailedRead) run.diag = diag;
          hasFailedRead ||= code !== null;
        }
      }
    }

    async function chatsOf(service: ServiceInstance): Promise<Chats> {
      const adapter = includesChats ? await adapters.get(service.type)?.() : undefined;
      if (!adapter?.listUnreadChats) return {};
      if (!permissionsOf(service, request.origin).read) return { chats_skipped: 'permission' };
      if (runtime.get(service.id)?.loggedIn === false) return { chats_skipped: 'not_logged_in' };
      if (!steps.readsAllowed(service.id)) return { chats_skipped: 'reads_disabled' };
      return views.isInUse(service.id) ? readPassively(run, service, adapter) : readInFrame(service, adapter);
    }

    async function entryOf(service: ServiceInstance) {
      const chats = await chatsOf(service);
      // Counted after the chats were read: a service that was asleep has only now said its number.
      const unread = clampUnread(runtime.get(service.id)?.unread ?? 0);
      return { service: service.type, account: service.id, name: displayName(service), unread, ...chats };
    }

    const asked = registry
      .list()
      .filter((one) => one.enabled && isNamedBy(request, one) && !request.excludeAccounts?.includes(one.id));
    const services = await Promise.all(asked.map(entryOf));
    const sum = services.reduce((total, { unread }) => total + unread, 0);
    return steps.checkResult(UnreadListResultSchema, { total: Math.min(sum, MAX_UNREAD_COUNT), services });
  };
}
