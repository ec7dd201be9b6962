// What all pads know about biometric prompts, so that none comes back after the user has waved it away.
const SERVICE_PROMPT_WINDOW_MS = 1_500;

const declined = new Set<string>();
const prompted = new Set<string>();
let lastPointerPressAt = -Infinity;

export const biometricEpisodes = {
  isPrompting: false,
  decline: (episode: string) => void declined.add(episode),
  notePrompted: (episode: string) => void prompted.add(episode),
  isDeclined: (episode: string) => declined.has(episode),
  forget(episode: string) {
    declined.delete(episode);
    prompted.delete(episode);
  },
  /** Who only steps through the services with the keyboard does not want a prompt at each locked one. */
  mayPrompt: (trigger: 'app' | 'service', episode: string) =>
    !declined.has(episode) &&
    (trigger === 'app' ? !prompted.has(episode) : performance.now() - lastPointerPressAt <= SERVICE_PROMPT_WINDOW_MS),
};

/** From the start of the page: the click that matters comes before the pad's code is loaded. */
export function watchPointerPresses() {
  const note = () => {
    lastPointerPressAt = performance.now();
  };
  window.addEventListener('pointerdown', note, true);
  return () => window.removeEventListener('pointerdown', note, true);
}
