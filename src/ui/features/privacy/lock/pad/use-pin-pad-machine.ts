// Gives a pad its machine for as long as it is shown.
import { useLayoutEffect, useState, useSyncExternalStore } from 'react';
import { type PadConfig, PinPadMachine } from './pin-pad-machine';

export function usePinPadMachine(config: PadConfig) {
  const [machine] = useState(() => new PinPadMachine(config));
  useLayoutEffect(() => machine.configure(config));
  useLayoutEffect(() => {
    machine.revive();
    return () => machine.dispose();
  }, [machine]);
  return { machine, snapshot: useSyncExternalStore(machine.subscribe, machine.getSnapshot) };
}
