// The one owner of the user's services: keeps the list in its file and tells who follows it.
//
// service-rules.ts decides each change before anything is stored, so a refused one leaves no trace.
import { createEvent, type Unsubscribe } from '../../../shared/base/event';
import type { Lang } from '../../../shared/base/language';
import type {
  AddServiceInput,
  ServiceInstance,
  ServiceLocalFieldsPatch,
  ServicePatch,
} from '../../../shared/services/service';
import type { Logger } from '../../base/logging/log';
import { JsonStore, type JsonStoreOptions } from '../../base/storage/json-store';
import { fitToCatalog } from './catalog-fit';
import { newInstanceId } from './new-instance-id';
import { createRefusal } from './refusal';
import {
  MAX_PURGE_IDS,
  parseService,
  type ServicesFile,
  ServicesFileSchema,
  salvageInstance,
  salvageServicesFile,
  sameInstance,
} from './service-record';
import { createServiceRules, type ServiceRulesDeps } from './service-rules';

export type ServiceRegistryDeps = {
  /** `services.json` */
  path: string;
  log: Logger;
  lang: () => Lang;
} & Pick<ServiceRulesDeps, 'getDefinition'> &
  Partial<Pick<ServiceRulesDeps, 'refs' | 'now'>> &
  Pick<JsonStoreOptions<ServicesFile>, 'debounceMs' | 'onPersistentFailure' | 'timers'>;

export type RemoveOptions = { clearData: boolean };
export type RemovalHook = (removed: ServiceInstance, options: RemoveOptions) => void | Promise<void>;
export type ServiceRegistry = ReturnType<typeof createServiceRegistry>;

/** Choices that belong to this computer; a record from elsewhere never brings them. */
type LocalChoice = 'web' | 'liveView' | 'guard' | 'sleep' | 'keepSignedIn' | 'pageVisibility' | 'drawnIcon';
const localChoicesOf = (service: Pick<ServiceInstance, LocalChoice>): Pick<ServiceInstance, LocalChoice> => {
  const { web, liveView, guard, sleep, keepSignedIn, pageVisibility, drawnIcon } = service;
  return { web, liveView, guard, sleep, keepSignedIn, pageVisibility, drawnIcon };
};

export function createServiceRegistry(deps: ServiceRegistryDeps) {
  const { path, log, getDefinition, lang, refs = {}, now = Date.now, ...storeOptions } = deps;
  const refuse = createRefusal(lang);
  const rules = createServiceRules({ getDefinition, refuse, refs, now });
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
  const need = (id: string): ServiceInstance => find(id) ?? refuse('not_found', 'err.notFound');

  function commit(changes: Partial<ServicesFile>) {
    store.set({ ...store.get(), ...changes });
  }

  /** An id in the purge list still has the storage, and so the sign-in, of a removed service. */
  function freeId(type: string): string {
    let id = newInstanceId(type);
    while (find(id) || store.get().purge.includes(id)) id = newInstanceId(type);
    return id;
  }

  function append(raw: unknown): ServiceInstance {
    const service = parseService(raw);
    commit({ services: [...services(), service] });
    return service;
  }

  /** Answers the previous record, and stores nothing, when the next one is equal. */
  function replace(previous: ServiceInstance, next: ServiceInstance): ServiceInstance {
    const stored = parseService(next);
    if (sameInstance(stored, previous)) return previous;
    commit({ services: services().map((service) => (service === previous ? stored : service)) });
    return stored;
  }

  function announce(stored: ServiceInstance, previous: ServiceInstance): ServiceInstance {
    if (stored === previous) return stored;
    updated.emit({ stored, previous });
    changed.emit();
    return stored;
  }

  const loaded = services();
  const fitted = loaded.map((service) => fitToCatalog(service, getDefinition(service.type), log));
  if (fitted.some((service, position) => service !== loaded[position])) commit({ services: fitted });

  return Object.freeze({
    list: (): ServiceInstance[] => [...services()],
    get: find,

    add(input: AddServiceInput): ServiceInstance {
      const fields = rules.newService(input, services());
      const service = append({ ...fields, id: freeId(fields.type) });
      const { id, type, networkProfileId } = service;
      log.info('layanan ditambahkan', { id, type, withProfile: networkProfileId !== null });
      changed.emit();
      return service;
    },

    /** Answers the current record, and announces nothing, when the patch changes nothing. */
    update(id: string, patch: ServicePatch): ServiceInstance {
      const current = need(id);
      return announce(replace(current, rules.changedService(current, patch)), current);
    },

    /** Takes over a record from sync or a backup, except for what belongs to this computer. */
    upsert(record: unknown): ServiceInstance {
      const salvaged = salvageInstance(record) ?? rules.refuseArgument('instance');
      const fittedRecord = fitToCatalog(salvaged, rules.needDefinition(salvaged.type), log);
      const { id, type, workspaceId } = fittedRecord;
      const isInWorkspace = workspaceId !== null && rules.workspaceExists(workspaceId);
      const incoming = { ...fittedRecord, workspaceId: isInWorkspace ? workspaceId : null };

      const current = find(id);
      if (current) {
        if (current.type !== type) return rules.refuseArgument('type');
        const { ai, snoozeUntil, createdAt } = current;
        const next = { ...incoming, ...localChoicesOf(current), ai, snoozeUntil, createdAt };
        return announce(replace(current, next), current);
      }

      rules.needRoom(services());
      const service = append({ ...incoming, ...localChoicesOf({}), ai: {}, snoozeUntil: null });
      log.info('layanan ditambahkan dari sinkron/cadangan', { id, type });
      changed.emit();
      return service;
    },

    /** The only way to what live view may do here and to the guard of the assistant's messages. */
    setLocalFields(id: string, patch: ServiceLocalFieldsPatch): ServiceInstance {
      const current = need(id);
      const stored = replace(current, rules.changedLocalFields(current, patch));
      if (stored !== current) {
        log.info('field lokal layanan diubah', { id, liveView: patch.liveView, guard: patch.guard && true });
      }
      return announce(stored, current);
    },

    /** The service is gone at once; the answer waits for every removal hook and fails with the first that failed. */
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
      const ordered = [...new Set(ids)].flatMap((id) => find(id) ?? []);
      const isWhole = ids.length === current.length && ordered.length === current.length;
      if (!isWhole) refuse('invalid_order', 'err.invalidOrder');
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

    /** Delete nothing because the list does not name it while this is false. */
    loadedCleanly: () => store.possibleLoss() === null,
    loadProblem: () => store.possibleLoss(),
    flush: () => store.flush(),
    /** After `flush`: whether the file holds the list. */
    isSaved: () => store.lastError === null,
  });
}
