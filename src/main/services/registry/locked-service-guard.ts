// Refuses what would change, remove or wipe a service while it is locked by itself.
import { CoreError } from '../../../shared/base/core-error';
import type { Lang } from '../../../shared/base/language';
import type { RefusedRequest } from '../../../shared/bridge/locked-service';
import type { ServicePatch } from '../../../shared/services/service';
import { createLookup } from '../../base/texts/text-lookup';
import type { IsServiceLocked } from './hidden-states';

const MAX_NAMES = 3;

/** They neither show anything of the service's page nor change what it may do. */
const HARMLESS_FIELDS: ReadonlySet<string> = new Set([
  'name',
  'enabled',
  'muted',
  'showBadge',
  'badgeStyle',
  'snoozeUntil',
  'zoom',
  'workspaceId',
  'iconDataUrl',
  'sleep',
] satisfies Array<keyof ServicePatch>);

const guardText = createLookup({
  'services:update': {
    id: 'Layanan "{name}" terkunci. Buka kuncinya dulu (PIN/biometrik) untuk mengubah pengaturan ini.',
    en: '“{name}” is locked. Unlock it first (PIN/biometrics) to change this setting.',
  },
  'services:remove': {
    id: 'Layanan "{name}" terkunci. Buka kuncinya dulu (PIN/biometrik) sebelum menghapusnya.',
    en: '“{name}” is locked. Unlock it first (PIN/biometrics) before removing it.',
  },
  'services:clearData': {
    id: 'Layanan "{name}" terkunci. Buka kuncinya dulu (PIN/biometrik) sebelum menghapus data loginnya.',
    en: '“{name}” is locked. Unlock it first (PIN/biometrics) before clearing its sign-in data.',
  },
  restore: {
    id: 'Pemulihan cadangan bisa mengganti atau menghapus layanan yang sedang terkunci ({name}). Buka kuncinya dulu (PIN/biometrik), lalu pulihkan lagi.',
    en: 'Restoring a backup can replace or remove services that are locked ({name}). Unlock them first (PIN/biometrics), then restore again.',
  },
  clearLocal: {
    id: 'Menghapus data lokal juga menghapus layanan yang sedang terkunci ({name}). Buka kuncinya dulu (PIN/biometrik), lalu coba lagi.',
    en: 'Clearing local data also removes services that are locked ({name}). Unlock them first (PIN/biometrics), then try again.',
  },
});

export type LockedServiceGuardDeps = {
  isLocked: IsServiceLocked;
  services: { list(): ReadonlyArray<{ readonly id: string; readonly name: string }> };
  lang: () => Lang;
};
export type LockedServiceGuard = ReturnType<typeof createLockedServiceGuard>;

export function createLockedServiceGuard({ isLocked, services, lang }: LockedServiceGuardDeps) {
  function refuse(action: Parameters<typeof guardText>[1], name: string): never {
    throw new CoreError('locked', guardText(lang(), action, { name }));
  }

  function assertUnlocked(id: string, action: 'services:update' | RefusedRequest) {
    if (!isLocked(id)) return;
    refuse(action, services.list().find((service) => service.id === id)?.name || id);
  }

  return Object.freeze({
    assertUnlocked,

    assertUpdate(id: string, patch: ServicePatch) {
      const changed = Object.entries(patch).filter(([, value]) => value !== undefined);
      if (changed.some(([field]) => !HARMLESS_FIELDS.has(field))) assertUnlocked(id, 'services:update');
    },

    /** For what may change or remove any service. */
    assertNoneLocked(action: 'restore' | 'clearLocal') {
      const names = services.list().flatMap(({ id, name }) => (isLocked(id) ? [name || id] : []));
      if (names.length === 0) return;
      const others = names.length > MAX_NAMES ? ` +${names.length - MAX_NAMES}` : '';
      refuse(action, names.slice(0, MAX_NAMES).join(', ') + others);
    },
  });
}
