// Carries what the shell page sees of the system to the objects that answer for it.

import type { Point } from '../api';
import type { ShellPage } from '../browser/target';
import { createEndings } from '../endings';
import type { DisplayFact, LookFact, PresenceFact, SystemFacts } from '../in-page/system-facts';

export type SystemWatchDeps = {
  shell: ShellPage;
  displays: { update(facts: readonly DisplayFact[]): void; notePointer(point: Point): void };
  power: { updatePresence(fact: PresenceFact | null): void };
  theme: { updateLook(fact: LookFact): void };
  onNetworkReturned: () => void;
};

export function createSystemWatch({ shell, displays, power, theme, onNetworkReturned }: SystemWatchDeps) {
  const endings = createEndings();
  return Object.freeze({
    /** The first facts are there when it answers. */
    async start() {
      endings.add(
        shell.on('displays', displays.update),
        shell.on('pointer', displays.notePointer),
        shell.on('presence', power.updatePresence),
        shell.on('look', theme.updateLook),
        shell.on('online', onNetworkReturned),
      );
      const facts = await shell.call<SystemFacts>('watchSystem');
      displays.update(facts.displays);
      power.updatePresence(facts.presence);
      theme.updateLook(facts.look);
    },
    stop() {
      endings.endAll();
    },
  });
}
