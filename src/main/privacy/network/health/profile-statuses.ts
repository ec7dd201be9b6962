// What is known of each profile's connection in this run, as the screens show it.
import { createEvent } from '../../../../shared/base/event';
import type {
  NetworkProfile,
  NetworkProfileStatus,
  NetworkProfileStatuses,
} from '../../../../shared/privacy/network-profile';
import type { Logger } from '../../../base/logging/log';
import { isOpen, type ServiceBindings } from '../bindings/service-bindings';
import { describeOutcome, type TestOutcome } from '../connection-test/test-outcome';
import type { EndpointManager } from '../endpoints/endpoint-manager';
import type { DescribeError } from '../errors/describe-error';
import type { NetworkError } from '../errors/network-error';
import type { ProfileStore } from '../profiles/profile-store';

export type ProfileStatusesDeps = {
  store: Pick<ProfileStore, 'list'>;
  endpoints: Pick<EndpointManager, 'info'>;
  bindings: Pick<ServiceBindings, 'usersOf'>;
  describe: DescribeError;
  log: Logger;
};
export type ProfileStatuses = ReturnType<typeof createProfileStatuses>;

export function createProfileStatuses({ store, endpoints, bindings, describe, log }: ProfileStatusesDeps) {
  const failures = new Map<string, NetworkError>();
  const lastTests = new Map<string, TestOutcome>();
  const changed = createEvent<NetworkProfileStatuses>((err) => log.error('pendengar status jaringan gagal', { err }));
  let isPending = false;

  function statusOf({ id, type }: NetworkProfile): NetworkProfileStatus {
    const { state, error: endpointError, holders, tunnel } = endpoints.info(id);
    const error = failures.get(id) ?? (state === 'error' ? endpointError : null);
    const users = bindings.usersOf(id).filter(isOpen);
    const isUnused = users.length === 0 && holders.length === 0;
    const lastTest = lastTests.get(id);
    return {
      profileId: id,
      state: error ? 'error' : state === 'ready' && isUnused ? 'idle' : state,
      serviceIds: users.map(({ instanceId }) => instanceId),
      error: error && describe(error),
      lastTest: lastTest ? describeOutcome(lastTest, describe) : null,
      ...(type === 'wireguard' && {
        tunnel: tunnel && { handshakeAt: tunnel.handshakeAt, rx: tunnel.rx, tx: tunnel.tx },
      }),
    };
  }

  const all = (): NetworkProfileStatuses => Object.fromEntries(store.list().map((one) => [one.id, statusOf(one)]));

  /** Listeners hear once of all that changes in one turn. */
  function noteChange() {
    if (isPending) return;
    isPending = true;
    queueMicrotask(() => {
      isPending = false;
      changed.emit(all());
    });
  }

  return Object.freeze({
    all,
    noteChange,
    fail(profileId: string, error: NetworkError) {
      failures.set(profileId, error);
      noteChange();
    },
    heal(profileId: string) {
      if (failures.delete(profileId)) noteChange();
    },
    noteTest(profileId: string, outcome: TestOutcome) {
      lastTests.set(profileId, outcome);
      noteChange();
    },
    forget(profileId: string) {
      failures.delete(profileId);
      lastTests.delete(profileId);
      noteChange();
    },
    onChange: changed.on,
    stop: changed.clear,
  });
}
