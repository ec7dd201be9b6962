// Decides what of a page's session may be captured, and where a page may be brought back to.
import { isRecord } from '../../../shared/base/identifiers';
import { hasCredentials, isWebProtocol, parseAddress, registrableDomainOf } from '../../base/addresses/address-policy';
import {
  countChars,
  RESTORE_URL_MAX,
  SNAPSHOT_MAX_KEYS,
  SNAPSHOT_ORIGIN_MAX_CHARS,
  SNAPSHOT_ORIGIN_TEXT_MAX,
  type StorageEntries,
} from './page-session';

/** Stands for the initiator of a navigation whose initiator cannot be read. */
export const NAV_INITIATOR_UNKNOWN = 'unknown';

// A page full of quotation marks doubles when it is written as JSON.
const MAX_ANSWER_CHARS = 2 * SNAPSHOT_ORIGIN_MAX_CHARS + 1_024;

export type ParsedSnapshot =
  { kind: 'ok'; origin: string; entries: StorageEntries; chars: number } | { kind: 'invalid' } | { kind: 'too_large' };

const isEntry = (value: unknown): value is [string, string] =>
  Array.isArray(value) && value.length === 2 && typeof value[0] === 'string' && typeof value[1] === 'string';

/** Reads the answer of SESSION_SNAPSHOT_SCRIPT. The caller compares the origin with the frame's own. */
export function parseSnapshot(raw: unknown): ParsedSnapshot {
  const invalid = { kind: 'invalid' } as const;
  if (typeof raw !== 'string' || raw.length > MAX_ANSWER_CHARS) return invalid;
  let answer: unknown;
  try {
    answer = JSON.parse(raw);
  } catch {
    return invalid;
  }
  if (!isRecord(answer)) return invalid;
  if (answer['big'] === 1) return { kind: 'too_large' };
  const { o: origin, e: entries } = answer;
  if (typeof origin !== 'string' || !Array.isArray(entries) || entries.length > SNAPSHOT_MAX_KEYS) return invalid;
  if (!entries.every(isEntry)) return invalid;
  const chars = countChars(entries);
  return chars > SNAPSHOT_ORIGIN_MAX_CHARS ? { kind: 'too_large' } : { kind: 'ok', origin, entries, chars };
}

/** True for the exact origin of a web page, as the browser writes it. */
export function snapshotOriginOk(origin: unknown): origin is string {
  if (typeof origin !== 'string' || origin.length > SNAPSHOT_ORIGIN_TEXT_MAX) return false;
  const url = parseAddress(origin);
  return url !== null && isWebProtocol(url) && url.origin === origin;
}

/**
 * Whether the address that a navigation led to may be remembered. A page of another site could otherwise choose
 * where the service starts next time.
 */
export function restoreNavTrusted(initiatorOrigin: string | null, finalUrl: string): boolean {
  if (initiatorOrigin === null) return true; // the application's own load
  const from = parseAddress(initiatorOrigin);
  const to = parseAddress(finalUrl);
  if (!from || !to || from.protocol !== to.protocol) return false;
  if (from.origin === to.origin) return true;
  const site = registrableDomainOf(from.hostname);
  return site !== null && site === registrableDomainOf(to.hostname);
}

export type RestoreFacts = { url: string | null; onServiceHost: boolean; openLinksInside: boolean };

/** The address to remember or to load again; null means the home address. */
export function restoreUrlFor({ url, onServiceHost, openLinksInside }: RestoreFacts): string | null {
  if (!url || url.length > RESTORE_URL_MAX) return null;
  const parsed = parseAddress(url);
  if (!parsed || !isWebProtocol(parsed) || hasCredentials(parsed)) return null;
  return onServiceHost || (openLinksInside && parsed.protocol === 'https:') ? url : null;
}

export type SnapshotProblem = 'iframe_storage' | 'capture_failed' | 'too_large' | 'store_full';
export type CaptureFacts = {
  /** Null: no answer in time, or the document changed meanwhile. */
  main: ParsedSnapshot | null;
  mainOriginOk: boolean;
  /** Frames of other origins that seem to hold a sign-in; it cannot be restored. */
  crossOriginStorageFrames: number;
  /** The store would take the capture. */
  stored: boolean;
};

/** Why a page's session would be lost if the page slept now. */
export function snapshotProblem(facts: CaptureFacts): SnapshotProblem | null {
  const { main, mainOriginOk, crossOriginStorageFrames, stored } = facts;
  if (crossOriginStorageFrames > 0) return 'iframe_storage';
  if (!mainOriginOk) return null; // nothing to keep
  if (main === null || main.kind === 'invalid') return 'capture_failed';
  if (main.kind === 'too_large') return 'too_large';
  return main.entries.length > 0 && !stored ? 'store_full' : null;
}
