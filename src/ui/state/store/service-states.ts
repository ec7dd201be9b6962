// Runtime states arrive often, and mostly for one service. Keeping the record of each unchanged service lets the
// screens of the others rest.
import type {
  ServiceLoadError,
  ServiceRuntimeState,
  ServiceRuntimeStates,
} from '../../../shared/services/runtime-state';

type Parts = Readonly<Record<string, unknown>>;

/**
 * Two absent values are the same, and an absent one differs from a present one. The parts are
 * compared with ===, one level deep, so `parts` must return plain values under the same names for
 * both sides; a nested object would count as changed whenever it is a new copy.
 */
const isSameBy = <T extends object>(a: T | null | undefined, b: T | null | undefined, parts: (value: T) => Parts) => {
  if (!a || !b) return !a && !b;
  const [left, right] = [parts(a), parts(b)];
  return Object.keys(left).every((name) => left[name] === right[name]);
};

const errorParts = ({ code, message, kind, retryAt, retrying, since }: ServiceLoadError) => ({
  code,
  message,
  kind,
  retryAt: retryAt ?? null,
  retrying: retrying === true,
  since: since ?? null,
});

/**
 * A field that is not compared here or in `sameServiceState` is invisible to the merge: if nothing
 * else changes, the store keeps the old record with the old value. A new field of the runtime
 * state has to be added. `aiBusy`, `error` and `transfer` are objects and are compared on their
 * own below.
 */
const ownParts = (state: ServiceRuntimeState) => ({
  id: state.id,
  status: state.status,
  unread: state.unread,
  title: state.title,
  loggedIn: state.loggedIn,
  canGoBack: state.canGoBack,
  canGoForward: state.canGoForward,
  url: state.url,
  unreadUnit: state.unreadUnit ?? null,
  offHost: state.offHost ?? null,
  heldBack: state.heldBack ?? null,
  popupHost: state.popupHost ?? null,
  sleepReason: state.sleepReason ?? null,
  ownerBlocked: state.ownerBlocked === true,
});

export const sameServiceState = (a: ServiceRuntimeState, b: ServiceRuntimeState) =>
  isSameBy(a, b, ownParts) &&
  isSameBy(a.aiBusy, b.aiBusy, ({ type, since }) => ({ type, since })) &&
  isSameBy(a.error, b.error, errorParts) &&
  isSameBy(a.transfer, b.transfer, ({ key, direction, mode }) => ({ key, direction, mode }));

/** Answers `previous` itself when nothing has changed. */
export function mergeServiceStates(previous: ServiceRuntimeStates, next: ServiceRuntimeStates): ServiceRuntimeStates {
  const merged: Record<string, ServiceRuntimeState> = {};
  // The loop walks only `next`, so a service that went away shows up only in this count. From {a,
  // b} to {a} gives 2 against 1, and the merged record is answered although `a` is the same. From
  // {a, b} to {a, c} the counts agree, but `c` has no old record and clears the flag.
  let isUnchanged = Object.keys(previous).length === Object.keys(next).length;
  for (const [id, state] of Object.entries(next)) {
    // Only own keys count, so that an id such as 'constructor' does not find something inherited
    // from Object.prototype.
    const old = Object.hasOwn(previous, id) ? previous[id] : undefined;
    const isSame = old !== undefined && sameServiceState(old, state);
    merged[id] = isSame ? old : state;
    isUnchanged &&= isSame;
  }
  return isUnchanged ? previous : merged;
}
