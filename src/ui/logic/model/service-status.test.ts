/*
 * Pins the order in which competing facts decide a service's status, and the Indonesian label that
 * follows from it. Every row goes through both functions: the key found by the first is handed to
 * the second together with the same state.
 */
import assert from 'node:assert/strict';
import { test } from 'vitest';
import type { ServiceRuntimeState } from '../../../shared/services/runtime-state';
import { translatorFor } from '../../texts/dictionaries';
import { serviceStatusKey, serviceStatusLabel } from './service-status';

const transfer = { key: 't', direction: 'outgoing', mode: 'copy' } as const;
/**
 * The cast allows an error with nothing but its kind, the one field that the key and the label
 * read.
 */
const error = (kind: string) => ({ kind }) as ServiceRuntimeState['error'];

type Facts = Partial<ServiceRuntimeState> & { enabled?: boolean; muted?: boolean };
/**
 * Rows set several facts at once to show which one wins. An unresponsive page that is ready is an
 * error, but the same error on a hibernated service gives way to "hibernated".
 */
const cases: Array<[name: string, facts: Facts, status: string, label: string]> = [
  ['switched off', { enabled: false, status: 'error', transfer }, 'disabled', 'Nonaktif'],
  ['on its way to another computer', { status: 'error', transfer }, 'transfer', 'Sedang disalin'],
  ['failed', { status: 'error', error: error('dns'), loggedIn: false }, 'error', 'Gagal dimuat'],
  ['failed proxy', { status: 'error', error: error('proxy') }, 'error', 'Proxy/VPN tidak tersambung'],
  ['hanging page', { status: 'ready', error: error('unresponsive') }, 'error', 'Tidak merespons'],
  ['asleep after it hung', { status: 'hibernated', error: error('unresponsive') }, 'hibernated', 'Ditidurkan'],
  ['loading', { status: 'loading', loggedIn: false }, 'loading', 'Memuat…'],
  ['signed out', { status: 'ready', loggedIn: false, muted: true }, 'signed-out', 'Belum masuk'],
  ['muted', { status: 'ready', loggedIn: null, muted: true }, 'muted', 'Dibisukan'],
  ['not opened yet', { status: 'idle' }, 'ok', 'Belum dimuat'],
  ['nothing known', {}, 'ok', 'Siap'],
];
// Splits a row into the service's own switches and its runtime state; a row that names neither
// switch is enabled and not muted.
for (const [name, { enabled = true, muted = false, ...state }, status, label] of cases) {
  test(name, () => {
    const found = serviceStatusKey({ enabled, muted }, state);
    assert.deepEqual([found, serviceStatusLabel(translatorFor('id'), found, state)], [status, label]);
  });
}
