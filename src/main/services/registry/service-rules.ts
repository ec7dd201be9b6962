// Decides what a new or changed service looks like, or refuses it. Stores and announces nothing.
import * as v from 'valibot';
import { normalizeName } from '../../../shared/base/names';
import { describeSchemaIssues } from '../../../shared/base/schema-problems';
import type { ServiceDefinition } from '../../../shared/services/catalog';
import {
  type AddServiceInput,
  AddServiceInputSchema,
  MAX_ICON_BYTES,
  MAX_SERVICES,
  NameSchema,
  type ServiceInstance,
  type ServiceLocalFieldsPatch,
  ServiceLocalFieldsPatchSchema,
  type ServicePatch,
  ServicePatchSchema,
} from '../../../shared/services/service';
import {
  applyServicePatch,
  resolveServiceGuard,
  resolveWebPermissions,
} from '../../../shared/services/service-options';
import { checkServiceUrl } from '../../base/addresses/address-policy';
import { isSameAddress } from './catalog-fit';
import { defaultName } from './default-name';
import type { Refuse } from './refusal';
import { dataUrlBytes } from './service-record';

const MAX_SNOOZE_MS = 366 * 24 * 60 * 60 * 1_000;

export type ServiceRulesDeps = {
  getDefinition: (type: string) => ServiceDefinition | undefined;
  refuse: Refuse;
  /** A lookup that is missing or fails counts as "does not exist". */
  refs: {
    workspaceExists?: (id: string) => boolean;
    networkProfileExists?: (id: string) => boolean;
  };
  /** The time of day in milliseconds. */
  now: () => number;
};

export function createServiceRules({ getDefinition, refuse, refs, now }: ServiceRulesDeps) {
  const refuseArgument = (detail: string) => refuse('invalid_argument', 'err.invalidArgument', { detail });

  const needDefinition = (type: string): ServiceDefinition =>
    getDefinition(type) ?? refuse('unknown_type', 'err.unknownType', { type });

  function needRoom(services: readonly ServiceInstance[]) {
    if (services.length >= MAX_SERVICES) refuse('max_services', 'err.maxServices', { max: MAX_SERVICES });
  }

  function checkAddress(address: string): string {
    const checked = checkServiceUrl(address);
    if (checked.ok) return checked.url;
    if (checked.problem === 'credentials') return refuse('url_credentials', 'err.urlCredentials');
    return refuse('url_invalid', 'err.urlInvalid');
  }

  function exists(lookUp: ((id: string) => boolean) | undefined, id: string): boolean {
    try {
      return lookUp?.(id) === true;
    } catch {
      return false;
    }
  }
  const workspaceExists = (id: string) => exists(refs.workspaceExists, id);

  function checkReferences({ workspaceId, networkProfileId }: Pick<ServicePatch, 'workspaceId' | 'networkProfileId'>) {
    if (workspaceId && !workspaceExists(workspaceId)) refuse('invalid_argument', 'err.workspaceNotFound');
    if (networkProfileId && !exists(refs.networkProfileExists, networkProfileId)) {
      refuse('invalid_argument', 'err.networkProfileNotFound');
    }
  }

  function addressOfNew({ url, allowCustomUrl }: ServiceDefinition, wanted: string): string {
    if (wanted === '') return url === '' ? refuse('url_required', 'err.urlRequired') : checkAddress(url);
    if (allowCustomUrl) return checkAddress(wanted);
    return isSameAddress(wanted, url) ? checkAddress(url) : refuse('url_locked', 'err.urlLocked');
  }

  function nameOfNew(wanted: string, definition: ServiceDefinition, services: readonly ServiceInstance[]): string {
    const names = services.map(({ name }) => name);
    if (normalizeName(wanted) === '') return defaultName(definition.name, names);
    const checked = v.safeParse(NameSchema, wanted);
    return checked.success ? checked.output : refuse('invalid_name', 'err.invalidName');
  }

  function changedAddress(service: ServiceInstance, address: string): string {
    if (getDefinition(service.type)?.allowCustomUrl) return checkAddress(address);
    return isSameAddress(address, service.url) ? service.url : refuse('url_locked', 'err.urlLocked');
  }

  function changedSnooze(until: string): string | null {
    const untilMs = Date.parse(until);
    return untilMs <= now() ? null : new Date(Math.min(untilMs, now() + MAX_SNOOZE_MS)).toISOString();
  }

  function checkPatch(raw: ServicePatch): ServicePatch {
    const checked = v.safeParse(ServicePatchSchema, raw);
    if (checked.success) return checked.output;
    const problemOf = (field: string) => checked.issues.find((issue) => issue.path?.[0].key === field);
    if (problemOf('name')) return refuse('invalid_name', 'err.invalidName');
    const unreadProblem = problemOf('customUnreadRegex');
    if (unreadProblem) return refuse('invalid_regex', 'err.invalidRegex', { detail: unreadProblem.message });
    return refuseArgument(describeSchemaIssues(checked));
  }

  return Object.freeze({
    refuseArgument,
    needDefinition,
    needRoom,
    workspaceExists,

    /** All that is new about a new service; the rest takes its default, so nobody may read or send in it yet. */
    newService(input: AddServiceInput, services: readonly ServiceInstance[]) {
      const checked = v.safeParse(AddServiceInputSchema, input);
      if (!checked.success) return refuseArgument(describeSchemaIssues(checked));
      const { type, name = '', url = '', networkProfileId = null } = checked.output;
      const definition = needDefinition(type);
      needRoom(services);
      const service = {
        type,
        url: addressOfNew(definition, url.trim()),
        name: nameOfNew(name, definition, services),
        networkProfileId,
        createdAt: new Date(now()).toISOString(),
      };
      checkReferences({ networkProfileId });
      return service;
    },

    changedService(current: ServiceInstance, raw: ServicePatch): ServiceInstance {
      const patch = checkPatch(raw);
      const { url, zoom, ai, web, customUnreadRegex, snoozeUntil, iconDataUrl } = patch;
      const changes = {
        ...patch,
        url: url === undefined ? undefined : changedAddress(current, url),
        zoom: zoom === undefined ? undefined : Math.round(zoom * 100) / 100,
        ai: ai && { read: ai.read ?? current.ai.read, send: ai.send ?? current.ai.send },
        web: web && {
          read: web.read ?? resolveWebPermissions(current).read,
          send: web.send ?? resolveWebPermissions(current).send,
        },
        snoozeUntil: snoozeUntil ? changedSnooze(snoozeUntil) : snoozeUntil,
      };
      if (customUnreadRegex && current.type !== 'custom') refuse('regex_not_custom', 'err.regexNotCustom');
      checkReferences(patch);
      if (iconDataUrl && dataUrlBytes(iconDataUrl) > MAX_ICON_BYTES) refuse('invalid_argument', 'err.iconTooLarge');

      const next = applyServicePatch(current, changes);
      // A service with a bad address was switched off when it was loaded; it stays off until the address is right.
      const isTurnedOn = next.enabled && !current.enabled;
      if (isTurnedOn && getDefinition(next.type)?.allowCustomUrl) checkAddress(next.url);
      return next;
    },

    changedLocalFields(current: ServiceInstance, raw: ServiceLocalFieldsPatch): ServiceInstance {
      const checked = v.safeParse(ServiceLocalFieldsPatchSchema, raw);
      if (!checked.success) return refuseArgument(describeSchemaIssues(checked));
      const { liveView, guard } = checked.output;
      const { approve, newContacts } = resolveServiceGuard(current);
      return applyServicePatch(current, {
        liveView,
        guard: guard && { approve: guard.approve ?? approve, newContacts: guard.newContacts ?? newContacts },
      });
    },
  });
}
