// Decides whether a command may run under the rules of its origin, and in what form.

import { DEFAULT_READ_LIMIT } from '../../../../shared/assistant/command-payloads';
import type { CommandType, HubCommandType } from '../../../../shared/assistant/command-types';
import type { HubCommand } from '../../../../shared/assistant/hub-command';
import { attempt } from '../../../../shared/base/attempt';
import { isRecord } from '../../../../shared/base/identifiers';
import { WEB_CONVERSATION_READ_MAX } from '../../../../shared/online/hub-contract';
import type { ServiceInstance } from '../../../../shared/services/service';
import { isNamedBy, permissionsOf } from '../executor/exec-request';
import { memberOf, originOf } from './command-job';
import type { DispatcherDeps } from './dispatcher-deps';
import { type Failure, failuresIn } from './failures';
import { type Payload, parsePayload } from './payload-rules';
import { resultText } from './result-texts';

/** An outdated application can still be locked, asked how it is, and updated. */
const UPDATE_EXEMPT_TYPES: readonly string[] = ['app.lock', 'app.status', 'app.update'];

/**
 * The granted half of a check; `ok` tells it from a Failure. `instance` is set only when the
 * command named a service that was found, so an unread list over several services and an
 * application-wide command both come without it.
 */
export type Permission = {
  ok: true;
  instance?: ServiceInstance;
  /** Checked, with defaults and limits applied. */
  payload: Payload;
  /** For an unread list: whose chats may be shown, whether some were held back, and who must stay out altogether. */
  chatsAllowed?: ReadonlySet<string>;
  chatsWithheld?: boolean;
  excludeAccounts?: readonly string[];
};
export type CommandCheck = Permission | Failure;

export type OriginChecks = ReturnType<typeof createOriginChecks>;

/**
 * `preCheck` goes from wide to narrow: the origin's gates, the payload's shape, then the service.
 * The first refusal ends it, so the sender hears one reason. The only state kept here is
 * `revoked`; settings, permissions and the guard are read anew on each call, so two calls for one
 * command can differ.
 */
export function createOriginChecks({ ports, registry, executor, sendGuard, team, lang, log }: DispatcherDeps) {
  const fail = failuresIn(lang);
  // Holds command objects by identity: a copy with the same commandId is not revoked, so `revoke`
  // and `preCheck` must be given the same object. Being weak, the set keeps no finished command in
  // memory.
  const revoked = new WeakSet<HubCommand>();

  // Reads one gate and turns a throw into the answer chosen by the caller. For 'lock', 'reads',
  // 'web' and 'team' that answer refuses; for 'version' it does not.
  const ask = <T>(gate: string, read: () => T, whenUnreadable: T) =>
    attempt(read, (err) => {
      log.warn('gerbang perintah tidak terbaca', { gate, err });
      return whenUnreadable;
    });
  const isWeb = (command: HubCommand) => command.origin === 'web';
  // The service lock binds the AI alone; a command from the web passes here without the setting
  // being read.
  const isLockedFor = (command: HubCommand, { id }: ServiceInstance) =>
    !isWeb(command) && ask('lock', () => ports.settings.aiBlockedService(id), true);
  // `sendGuard()` is called inside the read, so failing to get the guard at all also counts as not
  // allowed.
  const readsAllowed = ({ id }: ServiceInstance) => ask('reads', () => sendGuard().readsAllowed(id), false);
  const supports = (service: ServiceInstance, type: string) =>
    executor.capabilities(service.type).includes(type as CommandType);
  const targetsOf = (command: HubCommand) => registry.list().filter((service) => isNamedBy(command, service));

  // Null means that the origin raises no objection. Revocation and version come first for both
  // origins, then each origin meets its own switch.
  function checkOrigin(command: HubCommand): Failure | null {
    // Stands before the exemption below, so even 'app.status' is refused once its command is
    // revoked.
    if (revoked.has(command)) return fail('permission_denied', 'res.revoked');
    const isExempt = isWeb(command) && UPDATE_EXEMPT_TYPES.includes(command.type);
    if (!isExempt && ask('version', () => ports.updateRequired(), false)) {
      return fail('update_required', 'res.updateRequired');
    }
    if (!isWeb(command)) {
      if (ports.settings.get().ai.enabled) return null;
      // The error code is 'paused' either way; being held back changes only the text.
      return fail('paused', ports.settings.isHeldBack() ? 'res.appLocked' : 'res.paused');
    }

    // Without a web port the optional call gives undefined, which counts as switched off.
    if (!ask('web', () => ports.web()?.webControlEnabled() ?? false, false)) {
      return fail('web_control_disabled', 'res.webControlDisabled');
    }
    const member = memberOf(command);
    // `commandGate` answers null for an open gate; anything else, or a throw, refuses. A command
    // without a member skips this.
    if (member && !ask('team', () => team().commandGate(member) === null, false)) {
      log.info('perintah anggota tim ditolak', { commandId: command.commandId });
      return fail('team_disabled', 'res.teamDisabled');
    }
    return null;
  }

  function findService(command: HubCommand): { ok: true; instance: ServiceInstance } | Failure {
    // A null account, an unknown id and a service that the command does not name all end in the
    // same text. A disabled service shares their error code but has its own text.
    const instance = command.account === null ? undefined : registry.get(command.account);
    if (!instance || !isNamedBy(command, instance)) return fail('service_not_found', 'res.serviceNotFound');
    return instance.enabled ? { ok: true, instance } : fail('service_not_found', 'res.serviceDisabled');
  }

  /** Sending, reading or reloading in one service. */
  function checkOneService(command: HubCommand, payload: Payload): CommandCheck {
    const { type } = command;
    const found = findService(command);
    if (!found.ok) return found;
    const { instance } = found;
    if (isLockedFor(command, instance)) return fail('permission_denied', 'res.serviceLocked');
    // A reload needs no listed capability, yet it still has to pass the permission below.
    if (type !== 'service.reload' && !supports(instance, type)) return fail('unsupported', 'res.unsupported', { type });

    const isSend = type === 'message.send';
    // Everything but a send is measured by the read permission, 'service.reload' included.
    if (!permissionsOf(instance, originOf(command))[isSend ? 'send' : 'read']) {
      // The verb is looked up alone and then fills the {action} slot of the sentence chosen below.
      const action = resultText(lang(), isSend ? 'res.permSend' : 'res.permRead');
      return fail('permission_denied', isWeb(command) ? 'res.webPermissionDenied' : 'res.permissionDenied', { action });
    }
    // Sends and reloads leave here with their payload untouched; the reading switch concerns only
    // 'conversation.read'.
    if (type !== 'conversation.read') return { ok: true, instance, payload };

    if (!readsAllowed(instance)) return fail('automation_disabled', 'res.automationDisabled');
    const asked = Number(payload['limit'] ?? DEFAULT_READ_LIMIT);
    // Only the web is capped. With a maximum of 20, a web request for 50 gets 20, while the AI
    // keeps its 50.
    const limit = isWeb(command) ? Math.min(asked, WEB_CONVERSATION_READ_MAX) : asked;
    return { ok: true, instance, payload: { ...payload, limit } };
  }

  // A named service that fails a check refuses the whole command. Without a name, problem services
  // are left out or lose their chats, and the command still runs.
  function checkUnreadList(command: HubCommand, payload: Payload): CommandCheck {
    const { type } = command;
    const all = targetsOf(command);
    const found = command.account === null ? null : findService(command);
    if (found && !found.ok) return found; // "0 unread" would say that nothing came
    const instance = found?.instance;
    // A missing read permission is no refusal here: the unread count remains and only the chats
    // are withheld.
    if (instance) {
      if (!supports(instance, type)) return fail('unsupported', 'res.unsupported', { type });
      if (isLockedFor(command, instance)) return fail('permission_denied', 'res.serviceLocked');
      if (!readsAllowed(instance)) return fail('automation_disabled', 'res.automationDisabled');
    }

    const locked = all.filter((service) => isLockedFor(command, service));
    const targets = all.filter((service) => !locked.includes(service));
    // Of four services, say one is locked and another lacks the read permission. Then `targets`
    // has three and `readable` two, so `chatsWithheld` is true and `excludeAccounts` holds one id.
    // A locked service alone never sets `chatsWithheld`, because it has already left `targets`.
    const readable = targets.filter(
      (service) => permissionsOf(service, originOf(command)).read && supports(service, type) && readsAllowed(service),
    );
    const asksForChats = payload['include_chats'] === true;
    return {
      ok: true,
      instance,
      // Also where none may be read: the executor says of each service why it has no chats.
      payload: { ...payload, include_chats: asksForChats },
      chatsAllowed: new Set(asksForChats ? readable.map(({ id }) => id) : []),
      chatsWithheld: asksForChats && readable.length < targets.length,
      ...(locked.length > 0 && { excludeAccounts: locked.map(({ id }) => id) }),
    };
  }

  return Object.freeze({
    /** Whoever gave it has lost the right to. It counts before each further step, also of a command that runs. */
    revoke(command: HubCommand) {
      revoked.add(command);
      log.info('hak atas perintah dicabut', { commandId: command.commandId });
    },
    /** Changes nothing, so it may be asked again after a wait. The command's type is a known one. */
    preCheck(command: HubCommand): CommandCheck {
      const type = command.type as HubCommandType;
      // Comes before parsing, so a paused application answers 'paused' even to a malformed
      // payload.
      const refusal = checkOrigin(command);
      if (refusal) return refusal;
      const read = parsePayload(type, command.payload);
      if ('problems' in read) return fail('invalid_payload', 'res.invalidPayload', { type, detail: read.problems });

      if (type === 'unread.list') return checkUnreadList(command, read.payload);
      const needsService = type === 'message.send' || type === 'conversation.read' || type === 'service.reload';
      return needsService ? checkOneService(command, read.payload) : { ok: true, payload: read.payload };
    },

    /** Names the services whose pages the command will work in. */
    pageKeys(command: HubCommand): string[] {
      // Works on the raw payload, which may not have been parsed yet; hence the `isRecord` test
      // before a field is read.
      const { type, account, payload } = command;
      const readsChatLists = type === 'unread.list' && isRecord(payload) && payload['include_chats'] === true;
      if (!readsChatLists && !['message.send', 'conversation.read', 'service.reload'].includes(type)) return [];
      // A named account gives its key without a look at lock or permission; those are left to
      // `preCheck`.
      if (account !== null) return [`acct:${account}`];
      if (!readsChatLists) return [];
      // Capabilities and the reading switch are not asked here, so this can name more services
      // than `chatsAllowed` does.
      return targetsOf(command)
        .filter((service) => permissionsOf(service, originOf(command)).read && !isLockedFor(command, service))
        .map(({ id }) => `acct:${id}`);
    },
  });
}
