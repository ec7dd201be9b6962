// What the activity log tells of a command. It never holds a message's text or a whole phone number.
import type { ActivityEntry } from '../../../shared/assistant/activity-entry';
import { isWebOnlyCommandType } from '../../../shared/assistant/command-types';
import type { HubCommand } from '../../../shared/assistant/hub-command';
import { clipChars, singleLine } from '../../../shared/base/clean-text';
import { isRecord } from '../../../shared/base/identifiers';
import type { Lang } from '../../../shared/base/language';
import type { ServiceInstance } from '../../../shared/services/service';
import { type ActivityTextKey, activityText } from './activity-texts';
import { maskPhone, maskPhonesInText } from './mask-phone';

const LABEL_MAX = 48;
const TYPE_MAX = 64;

type Asked = Pick<HubCommand, 'type' | 'service' | 'account' | 'payload'>;
type Service = Pick<ServiceInstance, 'name' | 'type'>;

const fieldOf = ({ payload }: Asked, name: string) => (isRecord(payload) ? payload[name] : undefined);
const isScoped = ({ account, service }: Asked) => account !== null || service !== null;
const asksForChats = (command: Asked) => command.type === 'unread.list' && fieldOf(command, 'include_chats') === true;

function serviceLabel(command: Asked, service: Service | undefined): string {
  const name = maskPhonesInText(singleLine(service?.name ?? ''));
  return clipChars(name || singleLine(command.service ?? service?.type ?? command.account ?? ''), LABEL_MAX) || '?';
}

function describeTarget(reference: unknown): string | null {
  const text = typeof reference === 'string' ? singleLine(reference) : '';
  if (text === '') return null;
  return maskPhone(text) ?? clipChars(maskPhonesInText(text), LABEL_MAX);
}

function targetOf(command: Asked): string | null {
  if (command.type === 'message.send') return describeTarget(fieldOf(command, 'to'));
  return command.type === 'conversation.read' ? describeTarget(fieldOf(command, 'chat')) : null;
}

export function activityFields(command: Asked): Pick<ActivityEntry, 'target' | 'includeChats' | 'scoped'> {
  if (isWebOnlyCommandType(command.type)) return {};
  return { target: targetOf(command), includeChats: asksForChats(command), scoped: isScoped(command) };
}

export function summarizeCommand(command: Asked, service: Service | undefined, lang: Lang): string {
  const label = serviceLabel(command, service);
  const target = targetOf(command);
  return activityText(lang, sentenceOf(command, target !== null), {
    service: label,
    target: target ?? '',
    scope: isScoped(command) ? label : activityText(lang, 'act.allServices'),
    type: clipChars(singleLine(command.type), TYPE_MAX),
  });
}

function sentenceOf(command: Asked, hasTarget: boolean): ActivityTextKey {
  switch (command.type) {
    case 'message.send':
      return hasTarget ? 'act.send' : 'act.sendNoTarget';
    case 'conversation.read':
      return hasTarget ? 'act.read' : 'act.readNoTarget';
    case 'unread.list':
      return asksForChats(command) ? 'act.unreadChats' : 'act.unread';
    case 'service.list':
      return isScoped(command) ? 'act.serviceListScoped' : 'act.serviceList';
    case 'service.reload':
      return 'act.serviceReload';
    case 'app.lock':
      return 'act.appLock';
    case 'ai.set_paused':
      return fieldOf(command, 'paused') === true ? 'act.aiPause' : 'act.aiResume';
    case 'app.status':
      return 'act.appStatus';
    case 'app.update':
      return fieldOf(command, 'install') === 'when_idle' ? 'act.appUpdateWhenIdle' : 'act.appUpdate';
    default:
      return 'act.unknown';
  }
}
