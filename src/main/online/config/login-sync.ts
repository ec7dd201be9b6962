// The configuration of one login: takes claims of newer versions, and has the source that can confirm them read.
import type { ConfigMarkers, ConfigTopic, TopicVersions } from '../../../shared/online/remote-config';
import { ACCOUNT_DEBOUNCE_MS, type ConfigContext } from './config-context';
import type { HubFacts } from './config-mode';
import { createLoginsSource, type LoginsSourceDeps } from './logins-source';
import { createMarkersMemory } from './markers-memory';
import { createMarkersPoller } from './markers-poller';
import { type Appliers, createPublicSource } from './public-source';
import { createRefetcher } from './refetcher';
import { noteClaim, noteShown } from './topic-state';

/**
 * The hub and the suspension are functions, since both can change during a login and are asked
 * afresh at each decision.
 */
export type LoginSyncDeps = {
  hub: () => HubFacts;
  isSuspended: () => boolean;
  apply: Appliers;
  validateLogins: LoginsSourceDeps['validateLogins'];
  onDocumentRead: () => void;
};
export type LoginSync = ReturnType<typeof createLoginSync>;
/** The account API is trusted, the hub is not. */
type Claimant = { isTrusted: boolean; via: string };

/**
 * Joins three sources of news to two readers. Hints, account data and polled versions all become
 * claims in signal, which wakes the reader for the topic: the public document for global topics,
 * the logins source for chat_logins. What those reads show is written back to the same topic
 * states.
 */
export function createLoginSync(context: ConfigContext, deps: LoginSyncDeps) {
  const { hub, isSuspended, apply, validateLogins, onDocumentRead } = deps;
  const markers = createMarkersMemory(context);
  const poller = createMarkersPoller(context, {
    markers,
    hub,
    isSuspended,
    onMarkers: takeMarkers,
  });
  const document = createPublicSource(context, apply, onDocumentRead);
  const logins = createLoginsSource(context, {
    markers,
    validateLogins,
    // Asking for the login version also brings the other topics' versions. They come from the
    // account API, so they are passed on as trusted.
    onOtherVersions: (versions) => signal(versions, { isTrusted: true, via: 'versions:logins' }),
  });
  // A flood at either reader makes the poller distrust the hub, and so ask for the versions more
  // often.
  const onFlood = poller.distrustHub;
  const readDocument = createRefetcher(context, {
    source: 'public',
    topics: document.topics,
    read: document.read,
    onFlood,
  });
  const readLogins = createRefetcher(context, { source: 'logins', topics: logins.topics, read: logins.read, onFlood });
  // The spread copies references, not states: a claim noted here is what the refetcher and the
  // source see.
  const topics = { ...document.topics, ...logins.topics };
  let isBaselined = false;

  // A claim only schedules a read and never applies a value itself. When noteClaim refuses it, as
  // for a version already given up, no request follows.
  function signal(versions: TopicVersions, { isTrusted, via }: Claimant, withinMs = ACCOUNT_DEBOUNCE_MS) {
    for (const [topic, version] of Object.entries(versions) as Array<[ConfigTopic, number]>) {
      if (!noteClaim(topics[topic], version, isTrusted)) continue;
      context.quietLog.info(`claim:${topic}`, 'versi pengaturan naik; ambil ulang', { topic, version, via });
      (topic === 'chat_logins' ? readLogins : readDocument).schedule(withinMs);
    }
  }

  // The first markers of a login are a starting point for chat_logins: a version of 7 is noted as
  // shown, so it does not look like a change. If a hint has claimed something before, want is no
  // longer 0, and the markers then count as a claim that must be checked.
  function takeMarkers({ global, account, install }: ConfigMarkers, via: string) {
    if (!isBaselined) {
      isBaselined = true;
      // The chat logins check themselves at their own start.
      if (topics.chat_logins.want === 0) noteShown(topics.chat_logins, install.chat_logins ?? 0);
      context.log.info('penanda versi pengaturan pertama dicatat', { via });
    }
    signal({ ...global, ...account, ...install }, { isTrusted: true, via });
  }

  // The topic states are cloned, so a caller holds a snapshot and cannot alter the live ones.
  function stats() {
    const [ofPublic, ofLogins] = [readDocument.counts(), readLogins.counts()];
    const bySource = (count: keyof typeof ofPublic) => ({ public: ofPublic[count], logins: ofLogins[count] });
    const total = (count: keyof typeof ofPublic) => ofPublic[count] + ofLogins[count];
    return {
      ...poller.stats(),
      baselined: isBaselined,
      publicSupported: document.isSupported(),
      markersSupported: markers.isSupported(),
      topics: structuredClone(topics),
      fetches: bySource('fetches'),
      productive: bySource('productive'),
      unproductive: bySource('unproductive'),
      budgetPauses: total('budgetPauses'),
      capPauses: total('capPauses'),
      verifyGiveUps: total('verifyGiveUps'),
      appliedAt: document.appliedAt(),
    };
  }

  return Object.freeze({
    stats,
    signal,
    arm: poller.arm,
    mode: poller.mode,
    applied: document.applied,
    // The order matters. The document's newer values are restored first; noteRead then restarts
    // the 15 minutes of the safety poll, and the last arm reckons with that new time.
    takeAccountMarkers(all: ConfigMarkers) {
      document.overrule(all.global.desktop_updates);
      markers.noteRead();
      takeMarkers(all, 'me');
      poller.arm();
    },
    // Global topics need a document that has been read, so null counts as no. With a connection,
    // just a live hub will do. Without one, polling covers the topic, provided that the versions
    // endpoint has answered before.
    covers(topic: ConfigTopic) {
      if (topic !== 'chat_logins' && !document.isSupported()) return false;
      const { isConnected, isLive, downSince } = hub();
      return isConnected ? isLive : downSince !== null && markers.isSupported() === true;
    },
  });
}
