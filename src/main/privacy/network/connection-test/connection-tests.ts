// Finds out what the outside world sees of a route, in a session that no service uses.
import type { Session } from '../../../../host/api';
import { errName } from '../../../../shared/base/error-name';
import type { Logger } from '../../../base/logging/log';
import type { Timers } from '../../../base/timing/timers';
import { FAIL_CLOSED_PROXY, leaveOldRoute } from '../bindings/session-proxies';
import type { EndpointStarters } from '../endpoints/endpoint';
import type { EndpointManager } from '../endpoints/endpoint-manager';
import type { EndpointSpec } from '../endpoints/endpoint-spec';
import { normHost } from '../endpoints/proxy-login';
import { networkErrorOf } from '../errors/classify-errors';
import { networkError, SetupFailure, UNKNOWN } from '../errors/network-error';
import type { ProfileReach } from '../health/profile-reach';
import { DEFAULT_TIMING } from '../network-timing';
import type { NetworkPlatform } from '../platform/platform-contract';
import type { ProfileDraft } from '../profiles/profile-writer';
import { proxyConfigFor, resolutionMatches } from '../profiles/proxy-config';
import { createStepQueue, type Enqueue } from '../step-queue';
import { classifyFetchError, readEchoAnswer } from './echo-answer';
import type { TestOutcome } from './test-outcome';
import { borrowEndpoint, startTemporary, type TestRoute } from './test-route';

const TEST_SLOTS = 4;
const MAX_ANSWER_BYTES = 4_096;

export type ConnectionTestsDeps = {
  platform: Pick<NetworkPlatform, 'testSession' | 'fetchVia'>;
  endpoints: Pick<EndpointManager, 'acquire' | 'release' | 'info'>;
  starters: EndpointStarters;
  reach: Pick<ProfileReach, 'ask' | 'specOf' | 'specOfDraft'>;
  echoUrl: string;
  now: () => number;
  timers: Timers;
  log: Logger;
};

/** Sessions last for the whole run, so profiles share a few. */
const slotOf = (profileId: string) =>
  [...profileId].reduce((hash, letter) => (hash * 31 + letter.charCodeAt(0)) >>> 0, 0) % TEST_SLOTS;

export function createConnectionTests(deps: ConnectionTestsDeps) {
  const { platform, endpoints, starters, reach, echoUrl, now, timers, log } = deps;
  const queues = new Map<string, Enqueue>();
  let testCount = 0;

  async function askEcho(session: Session, { endpoint: { proxy, auth }, upstreamError }: TestRoute) {
    const startedAt = timers.monotonicMs();
    try {
      const answer = await platform.fetchVia(session, echoUrl, {
        timeoutMs: DEFAULT_TIMING.testTimeoutMs,
        maxBytes: MAX_ANSWER_BYTES,
        proxyAuth: ({ isProxy, host, port }) =>
          isProxy && normHost(host) === proxy.host && port === proxy.port ? auth : null,
      });
      // Asked for a plain address, a tunnel that cannot get through answers in the site's place.
      const routeError = answer.status >= 500 && upstreamError();
      if (routeError) throw new SetupFailure(routeError);
      return { answer, latencyMs: timers.monotonicMs() - startedAt };
    } catch (failure) {
      const error = networkErrorOf(failure, classifyFetchError(failure));
      const isVague = error.code === 'unreachable' || error.code === 'unknown';
      throw new SetupFailure((isVague && upstreamError()) || error);
    }
  }

  async function measure(session: Session, route: TestRoute) {
    const { proxy } = route.endpoint;
    await session.setProxy(proxyConfigFor(proxy, []));
    await leaveOldRoute(session);
    if (!resolutionMatches(await session.resolveProxy(echoUrl), proxy)) {
      throw new SetupFailure(networkError('config', 'net.verifyFailed'));
    }
    const first = await askEcho(session, route);
    const seenAs = readEchoAnswer(first.answer);
    // The first request has paid for the connection and the login as well.
    const second = await askEcho(session, route).catch(() => first);
    const latencyMs = Math.min(first.latencyMs, second.answer.status === 200 ? second.latencyMs : Infinity);
    return { ...seenAs, latencyMs: Math.round(latencyMs) };
  }

  async function walk(key: string, spec: EndpointSpec, open: (spec: EndpointSpec) => Promise<TestRoute>) {
    const verdict = await reach.ask(spec);
    if (!verdict.ok) throw new SetupFailure(verdict.error);
    const session = platform.testSession(key);
    const route = await open(spec);
    try {
      return await measure(session, route);
    } finally {
      await Promise.allSettled([session.setProxy(FAIL_CLOSED_PROXY), leaveOldRoute(session)]);
      await Promise.allSettled([route.stop()]);
    }
  }

  function runTestInner(key: string, specOf: () => EndpointSpec, open: (spec: EndpointSpec) => Promise<TestRoute>) {
    const enqueue = queues.get(key) ?? createStepQueue();
    queues.set(key, enqueue);
    return enqueue(async (): Promise<TestOutcome> => {
      const testedAt = new Date(now()).toISOString();
      try {
        return { ok: true, ...(await walk(key, specOf(), open)), testedAt };
      } catch (failure) {
        const error = networkErrorOf(failure);
        const isUnexpected = error === UNKNOWN && !(failure instanceof SetupFailure);
        if (isUnexpected) log.warn('uji koneksi profil gagal tak terduga', { err: errName(failure) });
        return { ok: false, error, testedAt };
      }
    });
  }

  /** Neither of them fails. */
  return Object.freeze({
    testStored: (profileId: string) =>
      runTestInner(
        `slot-${slotOf(profileId)}`,
        () => reach.specOf(profileId),
        // The profile may have changed during the probe, and an old spec would replace the services' endpoint.
        () => borrowEndpoint(endpoints, profileId, `test:${++testCount}`, reach.specOf(profileId)),
      ),
    testDraft: (draft: ProfileDraft) =>
      runTestInner(
        'draft',
        () => reach.specOfDraft(draft),
        (spec) => startTemporary(starters, spec),
      ),
  });
}
