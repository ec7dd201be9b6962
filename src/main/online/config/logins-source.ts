// The installation's chat logins have changed. Checking them tells no version, so the hub's claim is verified first.
import type { TopicVersions } from '../../../shared/online/remote-config';
import type { ConfigContext } from './config-context';
import type { MarkersMemory } from './markers-memory';
import { pauseAfterRateLimit, type ReadOutcome } from './refetcher';
import { newTopicState, noteShown } from './topic-state';

export type LoginsSourceDeps = {
  markers: MarkersMemory;
  validateLogins: () => Promise<void> | void;
  /** What else the API's answer has told. */
  onOtherVersions: (versions: TopicVersions) => void;
};

export function createLoginsSource({ ended }: ConfigContext, deps: LoginsSourceDeps) {
  const { markers, validateLogins, onOtherVersions } = deps;
  const topic = newTopicState();

  // The version is noted after the check has finished. If validateLogins throws, it stays unseen
  // and the refetcher tries again.
  async function validate(version: number, isProductive: boolean): Promise<ReadOutcome> {
    await validateLogins();
    noteShown(topic, version);
    return { isProductive };
  }

  // A claim the API has made itself is acted on without asking: want 5, trustedWant 5 and seen 4
  // lead straight to the check. With want 9 from the hub and trustedWant 5, the versions are read
  // first.
  async function read(): Promise<ReadOutcome> {
    const { seen, want, trustedWant } = topic;
    if (trustedWant >= want && trustedWant > seen) return validate(trustedWant, true);
    const result = markers.isSupported() === false ? ({ kind: 'unsupported' } as const) : await markers.read(0);
    if (ended.aborted) return { isProductive: false };
    if (result.kind === 'unsupported') return validate(want, false); // an older API cannot be asked
    if (result.kind === 'rate_limited')
      return { isProductive: false, pauseMs: pauseAfterRateLimit(result.retryAfterMs) };
    // After not_modified the held markers are still current, so both answers go on to the
    // comparison below.
    if (result.kind === 'ok') onOtherVersions({ ...result.value.global, ...result.value.account });
    else if (result.kind !== 'not_modified') return { isProductive: false };
    const confirmed = markers.held()?.markers.install.chat_logins ?? 0;
    // With seen 5 and a hub claim of 9, a confirmed 5 is fruitless and counts against the budget,
    // while a confirmed 7 is checked as 7.
    return confirmed > seen ? validate(confirmed, true) : { isProductive: false };
  }

  return Object.freeze({ topics: { chat_logins: topic }, read });
}
