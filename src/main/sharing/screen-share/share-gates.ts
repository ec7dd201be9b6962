// What keeps a service from sharing at the moment, and from being shared.
import { resolveCallsSettings } from '../../../shared/app/settings';
import { attempt } from '../../../shared/base/attempt';
import { createBlock } from '../../services/views/gates/gate-sources';
import type { ScreenShareDeps } from './screen-share-deps';

/**
 * Answers from live settings, the application lock and the view gates, read anew at each call, so
 * a change counts at the next question. The answers build on each other: a lock whose state cannot
 * be read counts as locked, and a locked application hides names.
 */
export function createShareGates({ settings, views, neighbours, log }: ScreenShareDeps) {
  const isAppLocked = () =>
    attempt(
      () => neighbours.lock.isLocked(),
      (err) => log.warn('kunci aplikasi tidak terbaca; dianggap terkunci', { err }),
    ) ?? true;

  /** Names must not be shown. */
  const isHidden = () => isAppLocked() || views.gateSources().privacyActive();

  return Object.freeze({
    switches: () => resolveCallsSettings(settings.get()).screenShare,
    keepsAwake: () => resolveCallsSettings(settings.get()).detect.keepAwake,
    isHidden,
    // Hidden names lock every service, whatever its own lock says.
    isLocked: (serviceId: string) => isHidden() || views.gateSources().serviceLocked(serviceId),
    hasNoView: (serviceId: string) => createBlock(views.gateSources(), serviceId) !== null,
  });
}
