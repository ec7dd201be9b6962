// Runs a pad's biometric prompt: at the press of its button, or by itself.
import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { biometricEpisodes } from './biometric-episodes';
import type { BiometricPadOption } from './surface-options';

const PROMPT_DELAY_MS = 250;

export function useBiometricAttempt(option: BiometricPadOption | null | undefined) {
  const [state, setState] = useState<{ isBusy: boolean; message: string | null }>({ isBusy: false, message: null });
  const isRunning = useRef(false);

  async function run() {
    if (!option || isRunning.current) return;
    let message: string | null = null;
    isRunning.current = true;
    biometricEpisodes.isPrompting = true;
    setState({ isBusy: true, message });
    try {
      const outcome = await option.run();
      if (outcome.ok) return;
      message = outcome.message;
      if (outcome.declined) biometricEpisodes.decline(option.episode);
    } finally {
      isRunning.current = false;
      biometricEpisodes.isPrompting = false;
      setState({ isBusy: false, message });
    }
  }

  return { ...state, run };
}

export type AutoPrompt = {
  trigger: BiometricPadOption['auto'];
  episode: string;
  isEnabled: boolean;
  canPrompt: () => boolean;
  prompt: () => void;
};

export function useBiometricAutoPrompt({ trigger, episode, isEnabled, canPrompt, prompt }: AutoPrompt) {
  /** Answers whether it did. */
  const tryPrompt = useEffectEvent(() => {
    const isWanted = !biometricEpisodes.isPrompting && !biometricEpisodes.isDeclined(episode);
    if (!isWanted || !document.hasFocus() || !canPrompt()) return false;
    if (trigger === 'app') biometricEpisodes.notePrompted(episode);
    prompt();
    return true;
  });

  useEffect(() => {
    if (trigger === 'never' || !isEnabled || !biometricEpisodes.mayPrompt(trigger, episode)) return;
    let timer: ReturnType<typeof setTimeout> | undefined;
    function schedule() {
      clearTimeout(timer);
      timer = setTimeout(() => tryPrompt() && disarm(), PROMPT_DELAY_MS);
    }
    function disarm() {
      clearTimeout(timer);
      window.removeEventListener('focus', schedule);
    }
    schedule();
    if (trigger === 'app') window.addEventListener('focus', schedule);
    return disarm;
  }, [trigger, episode, isEnabled]);
}
