// Finds the copies that the stores have set aside of their damaged files.
import { readdirSync } from 'node:fs';
import { attempt } from '../../../../shared/base/attempt';
import type { RecoverKind } from '../merge/shadow';

const INCIDENT_FILES = new Map<string, RecoverKind>([
  ['services.json', 'services'],
  ['workspaces.json', 'workspaces'],
  ['network.json', 'networkProfiles'],
  ['settings.json', 'settings'],
]);
const MAX_LEAD_MS = 60 * 60 * 1_000;
const INCIDENT_MAX_AGE_MS = 30 * 24 * MAX_LEAD_MS;

/** The time of the newest one of each kind. */
export function scanIncidents(userData: string, now: number): Partial<Record<RecoverKind, number>> {
  const newest: Partial<Record<RecoverKind, number>> = {};
  const names = attempt(
    () => readdirSync(userData),
    () => [],
  );
  for (const name of names) {
    const [, file = '', digits] = /^(.+)\.(?:corrupt|unreadable)-(\d{10,16})$/.exec(name) ?? [];
    const [kind, time] = [INCIDENT_FILES.get(file), Number(digits)];
    if (!kind || time > now + MAX_LEAD_MS || time < now - INCIDENT_MAX_AGE_MS) continue;
    newest[kind] = Math.max(newest[kind] ?? 0, time);
  }
  return newest;
}
