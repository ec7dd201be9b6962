// The facts from other features that close a service's view: another owner's data, the privacy screen, service locks
// and sessions on their way to another computer.
import type { ServiceRuntime } from '../../registry/runtime';

export type ViewGateSources = Readonly<{
  /** The signed-in account may not use this computer's data. */
  ownerBlocked(id: string): boolean;
  privacyActive(): boolean;
  serviceLocked(id: string): boolean;
  transferOutgoing(id: string): boolean;
}>;
export type GateName = keyof ViewGateSources;

/** What holds before the core has handed in the real sources. */
export const NO_GATES: ViewGateSources = Object.freeze({
  ownerBlocked: () => false,
  privacyActive: () => false,
  serviceLocked: () => false,
  transferOutgoing: () => false,
});

/** A source that fails must not show what it may be hiding; a failing transfer mark must not take a service away. */
const ANSWER_OF_FAILED_SOURCE: Readonly<Record<GateName, boolean>> = {
  ownerBlocked: true,
  privacyActive: true,
  serviceLocked: true,
  transferOutgoing: false,
};

/** Gates that tests of the whole application close by hand. */
export type GateOverrides = {
  readonly privacyActive?: boolean;
  readonly lockedServices?: readonly string[];
  readonly transferOutgoing?: readonly string[];
};

export type GateFeatures = {
  privacyScreen: { isActive(): boolean };
  lock: { isServiceLocked(id: string): boolean };
  runtime: Pick<ServiceRuntime, 'get'>;
  ownerBlocked(id: string): boolean;
};

export const gateSourcesFrom = ({ privacyScreen, lock, runtime, ownerBlocked }: GateFeatures): ViewGateSources => ({
  ownerBlocked,
  privacyActive: () => privacyScreen.isActive(),
  serviceLocked: (id) => lock.isServiceLocked(id),
  transferOutgoing: (id) => runtime.get(id)?.transfer?.direction === 'outgoing',
});

/** Sources that never throw. */
export function composeGateSources(
  sources: ViewGateSources,
  onError: (gate: GateName, error: unknown) => void,
  overrides: () => GateOverrides = () => ({}),
): ViewGateSources {
  const ask = (gate: GateName, read: () => unknown): boolean => {
    try {
      return read() === true;
    } catch (error) {
      onError(gate, error);
      return ANSWER_OF_FAILED_SOURCE[gate];
    }
  };
  return Object.freeze({
    ownerBlocked: (id) => ask('ownerBlocked', () => sources.ownerBlocked(id)),
    privacyActive: () => overrides().privacyActive === true || ask('privacyActive', () => sources.privacyActive()),
    serviceLocked: (id) =>
      overrides().lockedServices?.includes(id) === true || ask('serviceLocked', () => sources.serviceLocked(id)),
    transferOutgoing: (id) =>
      overrides().transferOutgoing?.includes(id) === true ||
      ask('transferOutgoing', () => sources.transferOutgoing(id)),
  });
}

export type CreateBlock = 'owner' | 'transfer';

/** Why a service may have no view at all. */
export function createBlock(gates: ViewGateSources, id: string): CreateBlock | null {
  if (gates.ownerBlocked(id)) return 'owner';
  return gates.transferOutgoing(id) ? 'transfer' : null;
}

/** Whether the view may hang in the main window. */
export const mayAttach = (gates: ViewGateSources, id: string) => !gates.privacyActive() && !gates.serviceLocked(id);

/** Whether the person at the computer may see the service's pages: its popups, dialogs, questions and captures. */
export const mayShowContent = (gates: ViewGateSources, id: string, isAppLocked: boolean) =>
  !isAppLocked && mayAttach(gates, id);
