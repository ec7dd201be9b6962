// What the stand-in core reports of its services, so that screens with history, permissions and figures have some.

import type { SystemMetrics } from '../../shared/app/system-metrics';
import type { ListedMediaPermission } from '../../shared/services/media-permission';
import type { ServiceInstance } from '../../shared/services/service';
import { resolveKeepSignedIn } from '../../shared/services/service-options';
import type { SessionEventFacts, SessionKeepInfo } from '../../shared/services/session-info';

const HOUR_MS = 3_600_000;

const PAST_EVENTS: ReadonlyArray<[hoursAgo: number, event: Omit<SessionEventFacts, 'at'>]> = [
  [100, { kind: 'app_start', clean: true }],
  [99, { kind: 'logged_in' }],
  [98, { kind: 'cookies_persisted', n: 3 }],
  [75, { kind: 'sleep', reason: 'idle' }],
  [74, { kind: 'wake', url: 'last' }],
  [50, { kind: 'cookie_removed', cause: 'expired-overwrite', cls: 'session-id', h: '9f86d081', sessionCookie: true }],
  [50, { kind: 'logout_suspected', cause: 'expired-overwrite', n: 2 }],
  [50, { kind: 'logged_out' }],
  [49, { kind: 'logged_in' }],
  [26, { kind: 'network_changed', reason: 'back' }],
  [2, { kind: 'app_exit', clean: true, reason: 'update' }],
  [2, { kind: 'app_start', clean: true }],
];

export function sessionInfo(service: ServiceInstance): SessionKeepInfo {
  const now = Date.now();
  const isKept = resolveKeepSignedIn(service);
  return {
    keepSignedIn: isKept,
    cookiePersistence: isKept ? 'active' : 'off',
    pageVisibility: 'always',
    locked: false,
    counters: {
      removed: { 'expired-overwrite': 2 },
      rotated: 14,
      persisted: 3,
      suspected: 1,
      sleepHeld: 0,
      since: now - 100 * HOUR_MS,
    },
    events: PAST_EVENTS.map(([hoursAgo, event]) => ({ ...event, at: now - hoursAgo * HOUR_MS })),
  };
}

export const mediaPermissionsOf = (services: readonly ServiceInstance[]): readonly ListedMediaPermission[] =>
  services.slice(0, 2).map(({ id, type, name }) => ({
    instanceId: id,
    serviceType: type,
    serviceName: name,
    audio: true,
    video: false,
    grantedAt: '2026-01-05T08:00:00.000Z',
    inUse: false,
  }));

/** Every service uses another amount, which moves a little from sample to sample. */
export function systemMetrics(running: readonly ServiceInstance[]): SystemMetrics {
  const round = (value: number) => Math.round(value * 10) / 10;
  const services = running.map(({ id }, number) => ({
    serviceId: id,
    pid: 100 + number,
    cpuPercent: round(Math.random() * 6),
    memoryMB: round(620 / (number + 1) + 90 + Math.random() * 8),
  }));
  const app = { pid: 1, cpuPercent: 1.4, memoryMB: 318.2, processCount: 6 };
  const totalMemoryMB = round(services.reduce((sum, { memoryMB }) => sum + memoryMB, app.memoryMB));
  return { app, services, totalMemoryMB, sampledAt: new Date().toISOString() };
}
