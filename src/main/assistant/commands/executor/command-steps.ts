// The steps that the executor's commands have in common. It checks again whatever the dispatcher has checked.
import * as v from 'valibot';
import type { AutomationDiag } from '../../../../shared/assistant/automation-diag';
import { attempt } from '../../../../shared/base/attempt';
import { clipCodePoints } from '../../../../shared/base/cut-text';
import type { ServiceInstance } from '../../../../shared/services/service';
import { automationText } from '../../automation/error-texts';
import { AutomationError } from '../../automation/errors';
import type { SendGuardExec } from '../../send-guard/send-ticket';
import { capabilitiesOf } from './adapters';
import { type ExecRequest, permissionsOf } from './exec-request';
import type { ExecutorDeps } from './executor-deps';

const MAX_PATHS = 5;
const REFUSED_RIGHTS = {
  ai: { read: 'aiMayNotRead', send: 'aiMayNotSend' },
  web: { read: 'webMayNotRead', send: 'webMayNotSend' },
} as const;

/** A member that is not allowed is a fault of the record as a whole: its name is somebody else's text. */
const pathsOf = (issues: readonly v.BaseIssue<unknown>[]) =>
  [...new Set(issues.map((issue) => (issue.expected !== 'never' && v.getDotPath(issue)) || 'payload'))].slice(
    0,
    MAX_PATHS,
  );

export function checkPayload<T>(schema: v.GenericSchema<unknown, T>, payload: unknown): T {
  const read = v.safeParse(schema, payload);
  if (read.success) return read.output;
  const paths = pathsOf(read.issues).join(', ');
  throw new AutomationError('invalid_payload', (lang) => automationText(lang, 'payloadInvalid', { paths }));
}

export const isWhatsApp = (serviceType: string) => serviceType === 'whatsapp' || serviceType === 'whatsapp-business';

/** WhatsApp's bubbles have ids that are unique in the account; elsewhere they are only unique in their chat. */
export const sentScope = (serviceType: string, chat: string) =>
  isWhatsApp(serviceType) ? '' : clipCodePoints(chat.normalize('NFC').replace(/\s+/g, ' ').trim().toLowerCase(), 256);

export type CommandSteps = ReturnType<typeof createCommandSteps>;

export function createCommandSteps({ registry, adapters, sendGuard, log }: ExecutorDeps) {
  /** What others want to be told never fails a command. */
  const tell = (problem: string, work: () => unknown) => void attempt(work, (err) => log.warn(problem, { err }));

  function resolveInstance({ account, service: type, excludeAccounts }: ExecRequest): ServiceInstance {
    if (account === null) throw new AutomationError('invalid_payload', 'accountMissing');
    const service = registry.get(account);
    if (!service) throw new AutomationError('service_not_found', 'accountUnknown');
    if (type !== null && type !== service.type) {
      throw new AutomationError('service_not_found', (lang) => automationText(lang, 'otherType', { type }));
    }
    if (!service.enabled) throw new AutomationError('service_not_found', 'serviceOff');
    if (excludeAccounts?.includes(account)) {
      throw new AutomationError('permission_denied', 'serviceLocked');
    }
    return service;
  }

  return Object.freeze({
    tell,

    /** The service of a command that takes a page over, if the origin may do that there. */
    async resolveTarget(request: ExecRequest, type: 'message.send' | 'conversation.read') {
      const service = resolveInstance(request);
      const loadAdapter = adapters.get(service.type);
      if (!loadAdapter || !capabilitiesOf(service.type, adapters).includes(type)) {
        const named = { service: service.type, type };
        throw new AutomationError('unsupported', (lang) => automationText(lang, 'notSupported', named));
      }
      const right = type === 'message.send' ? 'send' : 'read';
      if (!permissionsOf(service, request.origin)[right]) {
        throw new AutomationError('permission_denied', REFUSED_RIGHTS[request.origin][right]);
      }
      return { service, adapter: await loadAdapter() };
    },

    checkResult<T>(schema: v.GenericSchema<unknown, T>, result: unknown): T {
      const read = v.safeParse(schema, result);
      if (read.success) return read.output;
      log.error('hasil adapter melanggar protokol', { paths: pathsOf(read.issues) });
      throw new AutomationError('failed', 'resultInvalid');
    },

    readsAllowed: (id: string) =>
      attempt(
        () => sendGuard().readsAllowed(id),
        () => false,
      ),

    /** Passes on the first sign of a restriction that one command sees. */
    restrictionSink(id: string, hooks?: SendGuardExec) {
      let isReported = false;
      return (reason: 'banner') => {
        if (isReported) return;
        isReported = true;
        tell('tanda pembatasan tidak bisa diteruskan ke pagar kirim', () =>
          hooks ? hooks.restricted(reason) : sendGuard().reportRestriction(id, reason),
        );
      };
    },

    /** `code` is null after a success. */
    recordHealth: ({ id, type }: ServiceInstance, code: string | null, diag: AutomationDiag | null) =>
      tell('kesehatan otomasi tidak tercatat', () =>
        sendGuard().recordAutomation(id, { serviceType: type, ok: code === null, code, diag }),
      ),
  });
}
