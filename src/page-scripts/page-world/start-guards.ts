// Starts the guards: what must act in the page's own world, between the page's code and the browser.
import { GUARDS_STARTED } from './guard-events';
import { disguiseTexts, tellFirstScript } from './natives';

/** The secret begins the names of the events that a guard shares with the first script. */
export type Guard = (secret: string) => void;

/** Guards that start before this one hear what the first script has to say at once. */
export const meetFirstScript: Guard = (secret) => void tellFirstScript(GUARDS_STARTED, secret);

/** Only for the top frame: other frames have no first script. */
export function startGuards(guards: readonly Guard[]) {
  if (window !== window.top) return;
  const secret = crypto.getRandomValues(new Uint32Array(4)).join();
  for (const guard of [disguiseTexts, ...guards]) {
    try {
      guard(secret);
    } catch {
      // The page must not suffer, and the other guards still start.
    }
  }
}
