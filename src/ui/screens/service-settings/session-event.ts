// What an event of a service's sign-in history says, and how serious it is.
import type { SessionEventFacts } from '../../../shared/services/session-info';
import type { Dictionary } from '../../texts/id/dictionary';
import type { TextValues, Translator } from '../../texts/translator';

type EventTexts = Dictionary['serviceSettings']['sessionHistory']['event'];
/**
 * Keeps the keys whose text is a single string. Texts with plural forms are left out, so say
 * cannot be called with them and they have to go through tp.
 */
type PlainKey = { [Key in keyof EventTexts]: EventTexts[Key] extends string ? Key : never }[keyof EventTexts];

// The reasons that have a name; the core also writes others down.
const SLEEP_REASONS = ['manual', 'idle', 'memory', 'transfer'] as const;
const HELD_REASONS = ['capture_failed', 'too_large', 'iframe_storage', 'store_full'] as const;
/**
 * encrypt_failed and write_failed are not listed, because sessionEventText gives them sentences of
 * their own.
 */
const SNAPSHOT_REASONS = ['decrypt_failed', 'corrupt', 'expired', 'insecure_store', 'logout'] as const;

/**
 * Narrows a free string to one of the listed reasons, so that a text key built from it exists.
 * 'idle' among SLEEP_REASONS gives 'idle'; 'newer_reason' gives undefined, and the caller falls
 * back to the sentence without a reason.
 */
const named = <Reason extends string>(reasons: readonly Reason[], reason: string | undefined) =>
  reasons.find((known) => known === reason);

export function sessionEventText({ t, tp }: Translator<Dictionary>, event: SessionEventFacts): string {
  const { kind, reason, n = 0 } = event;
  const say = (key: PlainKey, values?: TextValues) => t(`serviceSettings.sessionHistory.event.${key}`, values);
  // Worked out for each event, though only the first two cases use it; a missing cause reads as
  // 'other'.
  const cause = t(`serviceSettings.sessionHistory.cause.${event.cause ?? 'other'}`);

  switch (kind) {
    case 'cookie_removed':
      return say('cookieRemoved', { cause, cls: t(`serviceSettings.sessionHistory.cls.${event.cls ?? 'other'}`) });
    case 'logout_suspected':
      // A suspected sign-out involves at least one cookie, so a missing n, which is 0 by now, is
      // told as 1.
      return tp('serviceSettings.sessionHistory.event.logoutSuspected', Math.max(1, n), { cause });
    case 'logged_out':
      return say('loggedOut');
    case 'logged_in':
      return say('loggedIn');
    case 'cookies_persisted':
      return tp('serviceSettings.sessionHistory.event.cookiesPersisted', n);
    case 'session_cookies_dropped': {
      // Any reason but 'off' is told as insecure storage, 'linux_basic_text' for example.
      const why = t(`serviceSettings.sessionHistory.droppedReasons.${reason === 'off' ? 'off' : 'insecure'}`);
      return tp('serviceSettings.sessionHistory.event.sessionCookiesDropped', n, { reason: why });
    }
    case 'sleep': {
      const why = named(SLEEP_REASONS, reason);
      if (!why) return say('sleep');
      return say('sleepReason', { reason: t(`serviceSettings.sessionHistory.sleepReasons.${why}`) });
    }
    case 'sleep_held': {
      const why = named(HELD_REASONS, reason);
      if (!why) return say('sleepHeld');
      return say('sleepHeldReason', { reason: t(`serviceSettings.sessionHistory.heldReasons.${why}`) });
    }
    case 'wake':
      // Restart comes first because it has its own pair of sentences. Here a missing url counts as
      // the home page, while below it gives the sentence that names no page.
      if (reason === 'restart') return say(event.url === 'last' ? 'wakeRestartLast' : 'wakeRestartHome');
      if (event.url === undefined) return say('wake');
      return say(event.url === 'last' ? 'wakeLast' : 'wakeHome');
    case 'session_restored':
      return say('sessionRestored');
    case 'storage_cleared':
      return say('storageCleared');
    case 'snapshot_discarded': {
      // These two must be answered before named, which does not know them and would lead to the
      // general sentence.
      if (reason === 'encrypt_failed') return say('snapshotNotEncrypted');
      if (reason === 'write_failed') return say('snapshotNotWritten');
      const why = named(SNAPSHOT_REASONS, reason);
      if (!why) return say('snapshotDiscarded');
      return say('snapshotDiscardedReason', { reason: t(`serviceSettings.sessionHistory.snapshotReasons.${why}`) });
    }
    case 'ua_changed':
      return say('uaChanged');
    case 'url_changed':
      return say('urlChanged');
    case 'network_changed':
      if (reason === 'profile') return say('networkProfile');
      if (reason === 'config') return say('networkConfig');
      return say(reason === 'back' ? 'networkBack' : 'networkChanged');
    case 'app_start':
      // Only an explicit false counts as unclean; a missing value gives the ordinary sentence.
      return say(event.clean === false ? 'appStartUnclean' : 'appStart');
    case 'app_exit':
      if (reason === 'update') return say('appExitUpdate');
      return say(reason === 'os' ? 'appExitOs' : 'appExit');
    default: // written down by a newer version
      // The raw kind is shown only if it starts with a lower-case letter and has at most 32
      // lower-case letters, digits or underscores. 'newer_kind' passes, 'Odd-Kind' becomes '?'.
      return say('other', { kind: /^[a-z][a-z0-9_]{0,31}$/.test(kind) ? kind : '?' });
  }
}

/**
 * Kinds that are not listed, such as sleep and wake, get the neutral tone.
 */
const TONES = {
  cookie_removed: 'warning',
  logout_suspected: 'danger',
  logged_out: 'danger',
  logged_in: 'success',
  cookies_persisted: 'success',
  session_cookies_dropped: 'warning',
  sleep_held: 'warning',
  session_restored: 'success',
  storage_cleared: 'warning',
  snapshot_discarded: 'warning',
} as const;
export type SessionEventTone = (typeof TONES)[keyof typeof TONES] | 'neutral';

export function sessionEventTone({ kind, clean }: SessionEventFacts): SessionEventTone {
  // The table knows only kinds, so the unclean start has to be caught before it.
  if (kind === 'app_start' && clean === false) return 'warning';
  // Object.hasOwn keeps a kind such as 'constructor' from finding an inherited property.
  return Object.hasOwn(TONES, kind) ? TONES[kind as keyof typeof TONES] : 'neutral';
}

/** Null when nobody was signed out as far as the events go. */
export function latestSignOutAt(events: readonly SessionEventFacts[]): number | null {
  // Takes the greatest time instead of the last entry, so the order of events does not matter: 3
  // and 5 give 5. Without the length test an empty list would give -Infinity.
  const signOuts = events.filter(({ kind }) => kind === 'logout_suspected' || kind === 'logged_out');
  return signOuts.length > 0 ? Math.max(...signOuts.map(({ at }) => at)) : null;
}
