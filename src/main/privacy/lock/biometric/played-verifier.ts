// Biometrics for end-to-end tests: `HV_TEST_BIOMETRIC` lists what the prompts answer, and the last word repeats.
import type { BiometricKind } from '../../../../shared/privacy/lock-status';
import type { BiometricVerifier } from './biometric-verifier';

const VERDICTS = {
  ok: { ok: true },
  fail: { ok: false, reason: 'failed' },
  cancel: { ok: false, reason: 'canceled' },
  unavailable: { ok: false, reason: 'unavailable' },
} as const;
type Word = keyof typeof VERDICTS;
const isWord = (word: string): word is Word => Object.hasOwn(VERDICTS, word);

export function parseBiometricTestOverride(text = ''): Word[] | null {
  const words = text.split(',').map((word) => word.trim());
  return words.length <= 20 && words.every(isWord) ? words : null;
}

export function createPlayedVerifier(words: readonly Word[], kind: BiometricKind): BiometricVerifier {
  const available = !words.includes('unavailable');
  let prompts = 0;
  return Object.freeze<BiometricVerifier>({
    availability: async () => ({ available, kind, reason: available ? null : 'not_enrolled' }),
    verify: async () => VERDICTS[available ? words[Math.min(prompts++, words.length - 1)]! : 'unavailable'],
  });
}
