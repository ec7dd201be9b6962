// The one owner of the user's workspaces. Which one is active stands in the settings.
import { randomBytes } from 'node:crypto';
import * as v from 'valibot';
import { createEvent, type Unsubscribe } from '../../../shared/base/event';
import { codePointLength } from '../../../shared/base/identifiers';
import type { Lang } from '../../../shared/base/language';
import { normalizeName } from '../../../shared/base/names';
import {
  DEFAULT_WORKSPACE_ICON,
  isValidWorkspaceIcon,
  MAX_WORKSPACE_NAME_CHARS,
  MAX_WORKSPACES,
  WORKSPACE_PALETTE,
  type Workspace,
  WorkspaceColorSchema,
  WorkspaceIdSchema,
} from '../../../shared/services/workspace';
import type { Logger } from '../../base/logging/log';
import type { SettingsService } from '../../base/settings/settings-service';
import { JsonStore, type JsonStoreOptions } from '../../base/storage/json-store';
import { createRefusal } from '../registry/refusal';
import type { ServiceRegistry } from '../registry/registry';
import { pickServiceForWorkspace } from './service-choice';
import { parseWorkspace, salvageWorkspacesFile, type WorkspacesFile, WorkspacesFileSchema } from './workspaces-file';

export type WorkspaceServiceDeps = {
  /** `workspaces.json` */
  path: string;
  log: Logger;
  lang: () => Lang;
  settings: Pick<SettingsService, 'get' | 'update' | 'onChange'>;
  services: Pick<ServiceRegistry, 'list' | 'update'>;
  /** The service shown now. */
  activeService: () => string | null;
  activateService: (id: string | null) => void;
  /** The time of day in milliseconds. */
  now?: () => number;
} & Pick<JsonStoreOptions<WorkspacesFile>, 'debounceMs' | 'onPersistentFailure' | 'timers'>;

export type WorkspacePatch = { [Field in 'name' | 'icon' | 'color' | 'muted']?: Workspace[Field] | undefined };
export type WorkspaceInput = Pick<Workspace, 'name'> & Pick<WorkspacePatch, 'icon' | 'color'>;
export type WorkspaceService = ReturnType<typeof createWorkspaceService>;

function nextColor(workspaces: readonly Workspace[]): string {
  const used = new Set(workspaces.map(({ color }) => color));
  const free = WORKSPACE_PALETTE.find((color) => !used.has(color));
  return free ?? WORKSPACE_PALETTE[workspaces.length % WORKSPACE_PALETTE.length]!;
}

export function createWorkspaceService(deps: WorkspaceServiceDeps) {
  const { path, log, lang, settings, services, activeService, activateService, now = Date.now, ...storeOptions } = deps;
  const store = new JsonStore<WorkspacesFile>({
    ...storeOptions,
    path,
    schema: WorkspacesFileSchema,
    defaults: () => ({}),
    repair: salvageWorkspacesFile,
    onError: (err, context) => log.warn(context, { err }),
  });
  const changed = createEvent<void>((err) => log.error('listener workspace gagal', { err }));
  const activeChanged = createEvent<string | null>((err) => log.error('listener workspace aktif gagal', { err }));

  const refuse = createRefusal(lang);

  const workspaces = () => store.get().workspaces;
  const find = (id: string) => workspaces().find((workspace) => workspace.id === id);

  function commit(next: readonly Workspace[]) {
    store.set({ version: 1, workspaces: [...next] });
  }

  function need(id: string): Workspace {
    return find(id) ?? refuse('not_found', 'err.workspaceNotFound');
  }

  function needRoom() {
    if (workspaces().length >= MAX_WORKSPACES) refuse('max_workspaces', 'err.maxWorkspaces', { max: MAX_WORKSPACES });
  }

  function checkName(raw: unknown): string {
    const name = typeof raw === 'string' ? normalizeName(raw) : '';
    const isValid = name !== '' && codePointLength(name) <= MAX_WORKSPACE_NAME_CHARS;
    return isValid ? name : refuse('invalid_argument', 'err.workspaceName');
  }

  function checkIcon(raw: unknown): string {
    const isValid = typeof raw === 'string' && isValidWorkspaceIcon(raw);
    return isValid ? raw : refuse('invalid_argument', 'err.workspaceIcon');
  }

  function checkColor(raw: unknown): string {
    const checked = v.safeParse(WorkspaceColorSchema, raw);
    if (checked.success) return checked.output;
    return refuse('invalid_argument', 'err.invalidArgument', { detail: 'color' });
  }

  function freeId(): string {
    let id: string;
    do id = `ws-${randomBytes(3).toString('hex')}`;
    while (find(id));
    return id;
  }

  /** Answers the current workspace, and stores nothing, when the next one is equal. */
  function replace(current: Workspace, next: Workspace): Workspace {
    const fields = Object.keys(next) as (keyof Workspace)[];
    if (fields.every((field) => next[field] === current[field])) return current;
    const stored = parseWorkspace(next);
    commit(workspaces().map((workspace) => (workspace === current ? stored : workspace)));
    return stored;
  }

  function append(workspace: Workspace): Workspace {
    const stored = parseWorkspace(workspace);
    commit([...workspaces(), stored]);
    return stored;
  }

  /** The settings may name a workspace that is gone. */
  function active(): string | null {
    const id = settings.get().workspaces.activeId;
    return id !== null && find(id) ? id : null;
  }

  let announcedActive = active();
  function announceActive() {
    const current = active();
    if (current === announcedActive) return;
    announcedActive = current;
    activeChanged.emit(current);
  }

  function moveServices(from: string, to: string | null) {
    for (const { id, workspaceId } of services.list()) {
      if (workspaceId !== from) continue;
      try {
        services.update(id, { workspaceId: to });
      } catch (err) {
        log.warn('layanan gagal dipindahkan dari workspace yang dihapus', { id, err });
      }
    }
  }

  const stopFollowingSettings = settings.onChange((next, previous) => {
    if (next.workspaces.activeId !== previous.workspaces.activeId) announceActive();
  });

  return Object.freeze({
    list: (): Workspace[] => [...workspaces()],
    get: find,

    add({ name, icon = DEFAULT_WORKSPACE_ICON, color = nextColor(workspaces()) }: WorkspaceInput): Workspace {
      needRoom();
      const workspace = append({
        id: freeId(),
        name: checkName(name),
        icon: checkIcon(icon),
        color: checkColor(color),
        muted: false,
        createdAt: new Date(now()).toISOString(),
      });
      log.info('workspace ditambahkan', { id: workspace.id });
      changed.emit();
      return workspace;
    },

    /** Answers the current workspace, and announces nothing, when the patch changes nothing. */
    update(id: string, { name, icon, color, muted }: WorkspacePatch): Workspace {
      const current = need(id);
      const stored = replace(current, {
        ...current,
        name: name === undefined ? current.name : checkName(name),
        icon: icon === undefined ? current.icon : checkIcon(icon),
        color: color === undefined ? current.color : checkColor(color),
        muted: muted ?? current.muted,
      });
      if (stored !== current) changed.emit();
      return stored;
    },

    /** Its services go to another workspace, or with null to none. */
    remove(id: string, { moveServicesTo }: { moveServicesTo: string | null }): void {
      if (moveServicesTo !== null && (moveServicesTo === id || !find(moveServicesTo))) {
        refuse('invalid_argument', 'err.workspaceTarget');
      }
      if (!find(id)) return;
      moveServices(id, moveServicesTo);
      commit(workspaces().filter((workspace) => workspace.id !== id));
      log.info('workspace dihapus', { id, moved: moveServicesTo !== null });
      if (settings.get().workspaces.activeId === id) {
        try {
          settings.update({ workspaces: { activeId: null } });
        } catch (err) {
          log.warn('workspace aktif gagal direset', { err });
        }
      }
      changed.emit();
      announceActive();
    },

    /** Takes the ids of all workspaces. */
    reorder(ids: readonly string[]): void {
      const current = workspaces();
      const ordered = [...new Set(ids)].flatMap((id) => find(id) ?? []);
      if (ids.length !== current.length || ordered.length !== current.length) {
        refuse('invalid_order', 'err.invalidWorkspaceOrder');
      }
      if (ordered.every((workspace, position) => workspace === current[position])) return;
      commit(ordered);
      changed.emit();
    },

    /** Takes over a record from sync or a backup. */
    upsert(record: Readonly<Record<keyof Workspace, unknown>>): Workspace {
      const { id, createdAt } = record;
      if (!v.is(WorkspaceIdSchema, id)) return refuse('invalid_argument', 'err.invalidArgument', { detail: 'id' });
      const next: Workspace = {
        id,
        name: checkName(record.name),
        icon: checkIcon(record.icon),
        color: checkColor(record.color),
        muted: record.muted === true,
        createdAt:
          typeof createdAt === 'string' && createdAt !== '' ? createdAt.slice(0, 64) : new Date(now()).toISOString(),
      };
      const current = find(id);
      if (!current) needRoom();
      const stored = current ? replace(current, next) : append(next);
      if (stored === current) return stored;
      changed.emit();
      announceActive();
      return stored;
    },

    active,
    /** Null shows the services of all workspaces. */
    activate(id: string | null): void {
      if (id !== null) need(id);
      if (settings.get().workspaces.activeId !== id) settings.update({ workspaces: { activeId: id } });
      announceActive();
      const choice = pickServiceForWorkspace(services.list(), id, activeService());
      if (choice.change) activateService(choice.id);
    },

    /** Called after every change of the list, with the newest list. */
    onChange: (listener: (workspaces: Workspace[]) => void): Unsubscribe =>
      changed.on(() => listener([...workspaces()])),
    onActiveChange: activeChanged.on,

    loadProblem: () => store.possibleLoss(),
    flush: () => store.flush(),
    /** After `flush`: whether the file holds all of it. */
    isSaved: () => store.lastError === null,
    dispose() {
      stopFollowingSettings();
      changed.clear();
      activeChanged.clear();
    },
  });
}
