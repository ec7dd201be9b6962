// The one owner of the user's services: checks every change, keeps the list in its file and tells who follows it.
//
// Each operation checks everything before it changes anything, so a refused one leaves no trace.
import * as v from 'valibot';
import type { ServiceDefinition } from '../../shared/catalog';
import { CoreError } from '../../shared/core-error';
import { createEvent, type Unsubscribe } from '../../shared/event';
import type { Lang } from '../../shared/language';
import { normalizeName } from '../../shared/names';
import { describeProblems } from '../../shared/schema-problems';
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
} from '../../shared/service';
import { applyServicePatch, resolveServiceGuard, resolveWebPermissions } from '../../shared/service-options';
import { checkServiceUrl } from '../catalog/address-policy';
import type { Logger } from '../logging/log';
import { JsonStore, type JsonStoreOptions } from '../storage/json-store';
import { type TextKey, t } from '../texts/texts';
import { fitToCatalog, isSameAddress } from './catalog-fit';
import { defaultName } from './default-name';
import { newInstanceId } from './new-instance-id';
import {
  dataUrlBytes,
  MAX_PURGE_IDS,
  parseService,
  type ServicesFile,
  ServicesFileSchema,
  salvageInstance,
  salvageServicesFile,
  sameInstance,
} from './service-record';

const MAX_SNOOZE_MS = 366 * 24 * 60 * 60 * 1_000;

export type ServiceRegistryDeps = {
  /** `services.json` */
  path: string;
  log: Logger;
  getDefinition: (type: string) => ServiceDefinition | undefined;
  lang: () => Lang;
  /** A lookup that is missing or fails counts as "does not exist". */
  refs?: {
    workspaceExists?: (id: string) => boolean;
    networkProfileExists?: (id: string) => boolean;
  };
  /** The time of day in milliseconds. */
  now?: () => number;
} & Pick<JsonStoreOptions<ServicesFile>, 'debounceMs' | 'onPersistentFailure' | 'timers'>;

export type RemoveOptions = { clearData: boolean };
export type RemovalHook = (removed: ServiceInstance, options: RemoveOptions) => void | Promise<void>;
export type ServiceRegistry = ReturnType<typeof createServiceRegistry>;

/** These belong to this computer; a record from elsewhere never brings them. */
type LocalOption = 'web' | 'liveView' | 'guard' | 'sleep' | 'keepSignedIn' | 'pageVisibility';
const pickLocalOptions = ({
  web,
  liveView,
  guard,
  sleep,
  keepSignedIn,
  pageVisibility,
}: Pick<ServiceInstance, LocalOption>) => ({ web, liveView, guard, sleep, keepSignedIn, pageVisibility });
const NO_LOCAL_OPTIONS = pickLocalOptions({});

export function createServiceRegistry(deps: ServiceRegistryDeps) {
  const { path, log, getDefinition, lang, refs = {}, now = Date.now, ...storeOptions } = deps;
  const store = new JsonStore<ServicesFile>({
    ...storeOptions,
    path,
    schema: ServicesFileSchema,
    defaults: () => ({}),
    repair: salvageServicesFile,
    onError: (err, context) => log.warn(context, { err }),
  });
  const changed = createEvent<void>((err) => log.error('listener registri gagal', { err }));
  const updated = createEvent<{ stored: ServiceInstance; previous: ServiceInstance }>((err) =>
    log.error('listener update registri gagal', { err }),
  );
  const removalHooks = new Set<{ run: RemovalHook }>();

  const services = () => store.get().services;
  const find = (id: string) => services().find((service) => service.id === id);

  function commit(changes: Partial<ServicesFile>) {
    store.set({ ...store.get(), ...changes });
  }

  function refuse(code: string, key: TextKey, params?: Record<string, string | number>): never {
    throw new CoreError(code, t(lang(), key, params));
  }

  function refuseArgument(detail: string): never {
    return refuse('invalid_argument', 'err.invalidArgument', { detail });
  }

  function need(id: string): ServiceInstance {
    return find(id) ?? refuse('not_found', 'err.notFound');
  }

  function needDefinition(type: string): ServiceDefinition {
    return getDefinition(type) ?? refuse('unknown_type', 'err.unknownType', { type });
  }

  function needRoom() {
    if (services().length >= MAX_SERVICES) refuse('max_services', 'err.maxServices', { max: MAX_SERVICES });
  }

  function checkAddress(address: string): string {
    const checked = checkServiceUrl(address);
    if (checked.ok) return checked.url;
    if (checked.problem === 'credentials') return refuse('url_credentials', 'err.urlCredentials');
    return refuse('url_invalid', 'err.urlInvalid');
  }

  function exists(lookUp: ((id: string) => boolean) | undefined, id: string | null | undefined): boolean {
    if (id === null || id === undefined) return true; // nothing to look for
    try {
      return lookUp?.(id) === true;
    } catch {
      return false;
    }
  }

  function checkReferences({ workspaceId, networkProfileId }: Pick<ServicePatch, 'workspaceId' | 'networkProfileId'>) {
    if (!exists(refs.workspaceExists, workspaceId)) refuse('invalid_argument', 'err.workspaceNotFound');
    if (!exists(refs.networkProfileExists, networkProfileId)) {
      refuse('invalid_argument', 'err.networkProfileNotFound');
    }
  }

  function addressOfNew({ url, allowCustomUrl }: ServiceDefinition, wanted: string): string {
    if (wanted === '') return url === '' ? refuse('url_required', 'err.urlRequired') : checkAddress(url);
    if (allowCustomUrl) return checkAddress(wanted);
    return isSameAddress(wanted, url) ? checkAddress(url) : refuse('url_locked', 'err.urlLocked');
  }

  function nameOfNew(wanted: string, definition: ServiceDefinition): string {
    if (normalizeName(wanted) === '') {
      return defaultName(
        definition.name,
        services().map(({ name }) => name),
      );
    }
    const checked = v.safeParse(NameSchema, wanted);
    return checked.success ? checked.output : refuse('invalid_name', 'err.invalidName');
  }

  /** An id in the purge list still has the storage, and so the sign-in, of a removed service. */
  function freeId(type: string): string {
    let id = newInstanceId(type);
    while (find(id) || store.get().purge.includes(id)) id = newInstanceId(type);
    return id;
  }

  function append(service: ServiceInstance): ServiceInstance {
    commit({ services: [...services(), service] });
    return service;
  }

  function replace(previous: ServiceInstance, next: ServiceInstance): ServiceInstance {
    const stored = parseService(next);
    if (sameInstance(stored, previous)) return previous;
    commit({ services: services().map((service) => (service === previous ? stored : service)) });
    return stored;
  }

  function announce(stored: ServiceInstance, previous: ServiceInstance): ServiceInstance {
    if (stored !== previous) {
      updated.emit({ stored, previous });
      changed.emit();
    }
    return stored;
  }

  function refusePatch({ issues }: v.SafeParseResult<typeof ServicePatchSchema> & { success: false }): never {
    const problemOf = (field: string) => issues.find((issue) => issue.path?.[0].key === field);
    if (problemOf('name')) return refuse('invalid_name', 'err.invalidName');
    const unreadProblem = problemOf('customUnreadRegex');
    if (unreadProblem) return refuse('invalid_regex', 'err.invalidRegex', { detail: unreadProblem.message });
    return refuseArgument(describeProblems({ issues }));
  }

  function changedAddress(service: ServiceInstance, address: string): string {
    if (getDefinition(service.type)?.allowCustomUrl) return checkAddress(address);
    return isSameAddress(address, service.url) ? service.url : refuse('url_locked', 'err.urlLocked');
  }

  function changedSnooze(until: string): string | null {
    const untilMs = Date.parse(until);
    return untilMs <= now() ? null : new Date(Math.min(untilMs, now() + MAX_SNOOZE_MS)).toISOString();
  }

  function changedService(current: ServiceInstance, patch: ServicePatch): ServiceInstance {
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
  }

  const loaded = services();
  const fitted = loaded.map((service) => fitToCatalog(service, getDefinition(service.type), log));
  if (fitted.some((service, position) => service !== loaded[position])) commit({ services: fitted });

  return Object.freeze({
    list: (): ServiceInstance[] => [...services()],
    get: find,

    /** Never grants permissions to the assistant. */
    add(input: AddServiceInput): ServiceInstance {
      const checked = v.safeParse(AddServiceInputSchema, input);
      if (!checked.success) return refuseArgument(describeProblems(checked));
      const { type, name = '', url = '', networkProfileId } = checked.output;
      const definition = needDefinition(type);
      needRoom();
      const address = addressOfNew(definition, url.trim());
      const ownName = nameOfNew(name, definition);
      checkReferences({ networkProfileId });

      const service = append(
        parseService({
          id: freeId(type),
          type,
          name: ownName,
          url: address,
          networkProfileId,
          createdAt: new Date(now()).toISOString(),
        }),
      );
      log.info('layanan ditambahkan', { id: service.id, type, withProfile: service.networkProfileId !== null });
      changed.emit();
      return service;
    },

    /** Answers the current record, and announces nothing, when the patch changes nothing. */
    update(id: string, patch: ServicePatch): ServiceInstance {
      const checked = v.safeParse(ServicePatchSchema, patch);
      if (!checked.success) return refusePatch(checked);
      const current = need(id);
      return announce(replace(current, changedService(current, checked.output)), current);
    },

    /** Takes over a record from sync or a backup, except for what belongs to this computer. */
    upsert(record: unknown): ServiceInstance {
      const salvaged = salvageInstance(record) ?? refuseArgument('instance');
      const definition = needDefinition(salvaged.type);
      const fittedRecord = fitToCatalog(salvaged, definition, log);
      const workspaceId = exists(refs.workspaceExists, fittedRecord.workspaceId) ? fittedRecord.workspaceId : null;
      const incoming = { ...fittedRecord, workspaceId };

      const current = find(incoming.id);
      if (current) {
        if (current.type !== incoming.type) return refuseArgument('type');
        const { ai, snoozeUntil, createdAt } = current;
        const next = { ...incoming, ...pickLocalOptions(current), ai, snoozeUntil, createdAt };
        return announce(replace(current, next), current);
      }

      needRoom();
      const ai = { read: false, send: false };
      const service = append(parseService({ ...incoming, ...NO_LOCAL_OPTIONS, ai, snoozeUntil: null }));
      log.info('layanan ditambahkan dari sinkron/cadangan', { id: service.id, type: service.type });
      changed.emit();
      return service;
    },

    /** The only way to what live view may do here and to the guard of the assistant's messages. */
    setLocalFields(id: string, patch: ServiceLocalFieldsPatch): ServiceInstance {
      const checked = v.safeParse(ServiceLocalFieldsPatchSchema, patch);
      if (!checked.success) return refuseArgument(describeProblems(checked));
      const { liveView, guard } = checked.output;
      const current = need(id);
      const currentGuard = resolveServiceGuard(current);
      const next = applyServicePatch(current, {
        liveView,
        guard: guard && {
          approve: guard.approve ?? currentGuard.approve,
          newContacts: guard.newContacts ?? currentGuard.newContacts,
        },
      });
      const stored = replace(current, next);
      if (stored !== current) log.info('field lokal layanan diubah', { id, liveView, guard: guard && true });
      return announce(stored, current);
    },

    /** The service is gone at once; the answer comes when every removal hook has run, and fails with the first of them. */
    async remove(id: string, options: RemoveOptions): Promise<void> {
      const removed = find(id);
      if (!removed) return;
      // The oldest ids give way: a full list must not keep a service from being removed.
      const purge = [...store.get().purge.filter((known) => known !== id), id].slice(-MAX_PURGE_IDS);
      commit({ services: services().filter((service) => service !== removed), purge });
      log.info('layanan dihapus', { id });
      changed.emit();

      const failures: unknown[] = [];
      for (const hook of [...removalHooks]) {
        try {
          await hook.run(removed, options);
        } catch (err) {
          log.error('hook hapus layanan gagal', { id, err });
          failures.push(err);
        }
      }
      if (failures.length > 0) throw failures[0];
    },

    /** Takes the ids of all services. */
    reorder(ids: readonly string[]): void {
      const current = services();
      const byId = new Map(current.map((service) => [service.id, service]));
      const ordered = [...new Set(ids)].flatMap((id) => byId.get(id) ?? []);
      if (ids.length !== current.length || ordered.length !== current.length)
        refuse('invalid_order', 'err.invalidOrder');
      if (ordered.every((service, position) => service === current[position])) return;
      commit({ services: ordered });
      changed.emit();
    },

    /** Called after every change of the list, with the newest list. */
    onChange: (listener: (services: ServiceInstance[]) => void): Unsubscribe =>
      changed.on(() => listener([...services()])),
    /** Called before the change listeners when an existing service changed. */
    onUpdated: (listener: (stored: ServiceInstance, previous: ServiceInstance) => void): Unsubscribe =>
      updated.on(({ stored, previous }) => listener(stored, previous)),
    /** Hooks run one after the other, in the order in which they were added. */
    onRemoved(run: RemovalHook): Unsubscribe {
      const hook = { run };
      removalHooks.add(hook);
      return () => {
        removalHooks.delete(hook);
      };
    },

    /** Removed services whose storage is still on the disk, except those that have come back. */
    pendingPurge: (): string[] => store.get().purge.filter((id) => !find(id)),
    markPurged(ids: readonly string[]): void {
      const { purge } = store.get();
      const left = purge.filter((id) => !ids.includes(id));
      if (left.length < purge.length) commit({ purge: left });
    },

    /** False holds back whatever deletes data that the list does not name. */
    loadedCleanly: () => store.loadProblem() === null,
    loadProblem: () => store.loadProblem(),
    flush: () => store.flush(),
  });
}
