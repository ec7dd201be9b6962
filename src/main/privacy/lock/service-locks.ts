// Which services are protected, and which of them are open for now. After a start none is.
import { attempt } from '../../../shared/base/attempt';
import { CoreError } from '../../../shared/base/core-error';
import { createEndings } from '../../../shared/base/endings';
import type { Unsubscribe } from '../../../shared/base/event';
import type { Lang } from '../../../shared/base/language';
import { MAX_LOCKED_SERVICES, resolveLockUx } from '../../../shared/privacy/lock-rules';
import type { Logger } from '../../base/logging/log';
import type { SettingsService } from '../../base/settings/settings-service';
import { t } from '../../base/texts/texts';

export type ServiceDirectory = {
  /** Null when there is no such service. */
  name(id: string): string | null;
  loadedCleanly(): boolean;
  onChange(listener: () => void): Unsubscribe;
  /** The one on screen. */
  active(): string | null;
  onActiveChange(listener: (id: string | null) => void): Unsubscribe;
  /** The team's panel lies over it. */
  panelShown(): boolean;
};

export type ServiceLocksDeps = {
  services: ServiceDirectory;
  settings: Pick<SettingsService, 'get' | 'update'>;
  isConfigured: () => boolean;
  notify: () => void;
  lang: () => Lang;
  log: Logger;
};
export type ServiceLocks = ReturnType<typeof createServiceLocks>;

export function createServiceLocks({ services, settings, isConfigured, notify, lang, log }: ServiceLocksDeps) {
  const unlocked = new Set<string>();
  const members = () => settings.get().lock.services;
  const exists = (id: string) => services.name(id) !== null;
  const protectedIds = () => members().filter(exists);
  const isProtected = (id: string) => members().includes(id) && exists(id);
  const setMembers = (ids: string[]) => void settings.update({ lock: { services: ids } });

  function lockAgain(id: string, why: 'manual' | 'ditinggalkan') {
    if (!unlocked.delete(id)) return;
    log.info(`layanan dikunci lagi (${why})`, { id });
    notify();
  }

  /** After a damaged list of services nothing is removed: they may come back, and must still be protected then. */
  function forgetDeleted() {
    const count = members().length - protectedIds().length;
    if (count === 0 || !services.loadedCleanly()) return;
    try {
      setMembers(protectedIds());
      log.info('layanan yang dihapus dibuang dari kunci layanan', { count });
    } catch (err) {
      log.warn('daftar kunci layanan gagal dirapikan', { err });
    }
  }

  return Object.freeze({
    exists,
    isProtected,
    protectedIds,
    lockedIds: () => protectedIds().filter((id) => !unlocked.has(id)),
    isLocked: (id: string) => isConfigured() && members().includes(id) && !unlocked.has(id),
    open: (id: string) => void unlocked.add(id),
    lockAgain,

    /** It is locked at once, also when it was protected before. */
    protect(id: string) {
      if (!members().includes(id)) {
        if (members().length >= MAX_LOCKED_SERVICES) {
          const detail = `lock.services ≤ ${MAX_LOCKED_SERVICES}`;
          throw new CoreError('invalid_argument', t(lang(), 'err.invalidArgument', { detail }));
        }
        setMembers([...members(), id]);
      }
      unlocked.delete(id);
      log.info('layanan ditambahkan ke kunci layanan', { id });
    },
    unprotect(id: string) {
      setMembers(members().filter((member) => member !== id));
      log.info('layanan dilepas dari kunci layanan', { id });
    },
    /** What is protected anew must not start out open. */
    forgetUnprotected() {
      for (const id of unlocked) if (!members().includes(id)) unlocked.delete(id);
    },

    /** Answers whether any was open. */
    relockAll(reason: string): boolean {
      if (unlocked.size === 0) return false;
      unlocked.clear();
      log.info('layanan terlindungi dikunci lagi', { reason });
      return true;
    },

    /** The secret that opened the application opens the service on screen too, where the user wants that. */
    alsoUnlockActive(id: string | undefined, method: 'pin' | 'biometric') {
      if (id !== services.active() || !resolveLockUx(settings.get().lock).unlockActiveWithApp) return;
      if (!isProtected(id) || unlocked.has(id)) return;
      if (attempt(services.panelShown, () => true)) {
        return log.info('buka sekali dilewati: panel tim tampil di atas layanan aktif');
      }
      unlocked.add(id);
      log.info('layanan aktif ikut dibuka bersama kunci aplikasi', { id, method });
    },

    follow(): Unsubscribe {
      let activeId = services.active();
      let seenIds = protectedIds().join('\0');
      forgetDeleted();
      return createEndings([
        services.onChange(() => {
          forgetDeleted();
          const before = seenIds;
          seenIds = protectedIds().join('\0');
          if (seenIds !== before && isConfigured()) notify();
        }),
        services.onActiveChange((id) => {
          const leftId = activeId;
          activeId = id;
          const locksOnLeave = settings.get().lock.serviceRelock === 'on_leave';
          if (leftId !== null && leftId !== id && locksOnLeave) lockAgain(leftId, 'ditinggalkan');
        }),
      ]).endAll;
    },
  });
}
