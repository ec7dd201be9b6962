// What has been typed into an unlock pad, and where its last submit stands.
import { createEvent } from '../../../../../shared/base/event';
import {
  PIN_MAX_DIGITS,
  PIN_PATTERN,
  SECRET_MAX_CHARS,
  THROTTLE_AFTER,
} from '../../../../../shared/privacy/lock-rules';
import type { SubmitKind, UnlockSurfaceProps } from './surface-options';
import { type UnlockResult, unlockResult } from './unlock-result';

const HINT_MS = 2_500;
const WRONG_DOTS_MS = 380;

/**
 * Never changed in place: a change makes a new object, so a subscriber can tell by reference that
 * something is different.
 */
export type PadState = Readonly<{
  value: string;
  /**
   * Typing is blocked during "verifying" and "success"; the other phases allow it unless a pause
   * is running.
   */
  phase: 'idle' | 'verifying' | 'success' | 'wrong' | 'error';
  message: string | null;
  hint: 'onlyDigits' | 'pasteInvalid' | null;
  /** After too many wrong PINs that were submitted by themselves: the known length may be the wrong one. */
  autoPaused: boolean;
  /** Each change plays the shake again. */
  shake: number;
  /**
   * How many digits the refused PIN had, 0 for a password. It goes back to 0 shortly after or with
   * the next edit.
   */
  wrongCount: number;
  retryAt: string | null;
  successCount: number;
}>;

export type PadConfig = Pick<UnlockSurfaceProps, 'method' | 'onSubmit' | 'onSuccess'> & {
  /** A PIN of this length is submitted without Enter. */
  autoAt: number | null;
  /**
   * Milliseconds since the epoch, unlike the retry time in the state, which is a date text.
   */
  blockedUntil: number | null;
};

export type PadKey = Pick<KeyboardEvent, 'key' | 'code' | 'repeat'>;
/** Where the key was aimed. */
export type PadKeyTarget = { ownInput: boolean; surfaceButton: boolean };

const INITIAL: PadState = Object.freeze({
  value: '',
  phase: 'idle',
  message: null,
  hint: null,
  autoPaused: false,
  shake: 0,
  wrongCount: 0,
  retryAt: null,
  successCount: 0,
});

/** Some layouts have other characters on the row of digits. */
export const digitOfKey = ({ key, code }: PadKey): string | null =>
  /^[0-9]$/.test(key) ? key : (/^(?:Digit|Numpad)([0-9])$/.exec(code)?.[1] ?? null);

/**
 * Keys, clicks, pastes and the input field all end in one of two private steps: a plain edit, or
 * entering a PIN, which may also submit it. Subscribers are told of changes through the common
 * setter.
 */
export class PinPadMachine {
  #config: PadConfig;
  #state = INITIAL;
  /**
   * Counts wrong automatic submits in a row; a wrong manual one or a success starts it again at 0.
   */
  #wrongAutoSubmits = 0;
  /**
   * Kept apart from the phase because disposing resets the state while a request may still be
   * running. A revived pad then cannot send a second one before the first has settled.
   */
  #isInFlight = false;
  #isDisposed = false;
  #hintTimer: ReturnType<typeof setTimeout> | undefined;
  #dotsTimer: ReturnType<typeof setTimeout> | undefined;
  readonly #changed = createEvent<void>(console.error);

  constructor(config: PadConfig) {
    this.#config = config;
  }

  readonly getSnapshot = () => this.#state;
  readonly subscribe = this.#changed.on;

  configure(config: PadConfig) {
    const isOtherMethod = config.method !== this.#config.method;
    this.#config = config;
    // What was typed for one method makes no sense for the other. With the same method the value
    // stays.
    if (isOtherMethod && this.#state.value !== '') this.#edit('');
  }

  canType(): boolean {
    // The later of the two pauses counts. A missing retry time parses to NaN, which becomes 0 and
    // so blocks nothing.
    const pausedUntil = Math.max(this.#config.blockedUntil ?? 0, Date.parse(this.#state.retryAt ?? '') || 0);
    return !this.#isBusy() && pausedUntil <= Date.now();
  }

  append(digit: string) {
    const { value } = this.#state;
    if (!this.#isPin() || !/^[0-9]$/.test(digit) || !this.canType() || value.length >= PIN_MAX_DIGITS) return;
    this.#enterPin(value + digit);
  }

  backspace() {
    if (this.canType() && this.#state.value !== '') this.#edit(this.#state.value.slice(0, -1));
  }

  /** Answers whether it was taken; a password's field takes it by itself. */
  paste(text: string): boolean {
    if (!this.#isPin()) return false;
    // Reported as taken although it is dropped, so the text does not reach the input by another
    // way.
    if (!this.canType()) return true;
    // Spaces and hyphens go, so "2048-16" becomes "204816". The result replaces what was typed
    // instead of being added to it.
    const digits = text.replace(/[\s-]/g, '');
    if (PIN_PATTERN.test(digits)) this.#enterPin(digits);
    else this.#showHint('pasteInvalid');
    return true;
  }

  /** Answers whether there was something to clear. */
  escape(): boolean {
    if (this.#isBusy() || this.#state.value === '') return false;
    this.#edit('');
    return true;
  }

  /** Takes all that the input holds after an edit. */
  setFromInput(text: string) {
    if (!this.canType()) return;
    if (!this.#isPin()) return this.#edit(text.slice(0, SECRET_MAX_CHARS));
    const { value } = this.#state;
    const digits = text.replace(/[^0-9]/g, '').slice(0, PIN_MAX_DIGITS);
    // Only one more digit at the end counts as typing and may submit by itself: "204" to "2048"
    // does, while correcting "2048" to "2058" is a plain edit.
    if (digits !== value && digits.slice(0, -1) === value) this.#enterPin(digits);
    else if (digits !== value) this.#edit(digits);
    // Has to follow the edit, which clears the hint. Whitespace is dropped without a hint.
    if (/[^0-9\s]/.test(text)) this.#showHint('onlyDigits');
  }

  /** Answers whether the key was taken. */
  key(event: PadKey, { ownInput, surfaceButton }: PadKeyTarget): boolean {
    if (event.key === 'Enter' || event.code === 'NumpadEnter') {
      // Enter on a button of the surface has to press that button, not submit the pad.
      if (surfaceButton) return false;
      // Too short a secret is not sent; the key is swallowed only if it was aimed at the pad's own
      // input.
      if (!this.#isComplete()) return ownInput;
      void this.submit('manual');
      return true;
    }
    if (!this.#isPin()) return false;
    const digit = digitOfKey(event);
    if (digit !== null) {
      // A held digit key is typed once, but its repeats still count as taken.
      if (!event.repeat) this.append(digit);
    } else if (event.key === 'Backspace') this.backspace();
    else if (event.key === 'Delete') this.escape();
    else {
      // The pattern fits single visible characters, so names such as "Shift" or "Tab" bring no
      // hint.
      if (/^\S$/u.test(event.key) && !event.repeat) this.#showHint('onlyDigits');
      return false;
    }
    return true;
  }

  async submit(kind: SubmitKind): Promise<void> {
    // Enter and the automatic submit can both arrive for the same PIN; the second finds the first
    // in flight and stops here.
    if (this.#isInFlight || !this.canType() || !this.#isComplete()) return;
    const { value } = this.#state;
    this.#isInFlight = true;
    this.#set({ phase: 'verifying', hint: null, message: null });
    let result: UnlockResult;
    try {
      result = await this.#config.onSubmit(value, kind);
    } catch {
      // A callback that throws ends like a refusal without a text, so the pad does not stay stuck
      // in verifying.
      result = unlockResult.error(null);
    }
    this.#isInFlight = false;
    // An answer that comes after disposal is dropped, and the success callback is not called. A
    // password passes 0 in place of its length.
    if (!this.#isDisposed) this.#show(result, kind, this.#isPin() ? value.length : 0);
  }

  /**
   * Stops both timers, so neither changes the state later, and drops the typed secret. The state
   * is set directly, so subscribers are not told.
   */
  dispose() {
    this.#isDisposed = true;
    clearTimeout(this.#hintTimer);
    clearTimeout(this.#dotsTimer);
    this.#wrongAutoSubmits = 0;
    this.#state = INITIAL;
  }

  /**
   * Lets the same machine work again after disposal, for example when React runs an effect's
   * cleanup and setup twice in development.
   */
  revive() {
    this.#isDisposed = false;
  }

  /**
   * Whatever the outcome, the typed value is emptied.
   */
  #show({ kind, message, retryAt }: UnlockResult, submitKind: SubmitKind, digitCount: number) {
    switch (kind) {
      case 'ok':
        this.#wrongAutoSubmits = 0;
        this.#set({ value: '', phase: 'success', hint: null, successCount: digitCount, autoPaused: false });
        // Called after the state has changed, so the callback already finds the pad in its success
        // phase.
        return this.#config.onSuccess?.();
      case 'throttled':
        // The phase goes back to idle; it is the retry time that keeps typing blocked until the
        // pause is over.
        return this.#set({ value: '', phase: 'idle', retryAt });
      case 'canceled':
        return this.#set({ value: '', phase: 'idle' });
      case 'error':
        return this.#set({ value: '', phase: 'error', message });
      case 'wrong': {
        this.#wrongAutoSubmits = submitKind === 'auto' ? this.#wrongAutoSubmits + 1 : 0;
        // Once set, this holds until a success or disposal, so further PINs need Enter.
        const autoPaused = this.#state.autoPaused || this.#wrongAutoSubmits >= THROTTLE_AFTER;
        const shake = this.#state.shake + 1;
        this.#set({ value: '', phase: 'wrong', message, retryAt, autoPaused, shake, wrongCount: digitCount });
        // Without this the timer of the previous wrong PIN could wipe the new dots too early.
        clearTimeout(this.#dotsTimer);
        this.#dotsTimer = setTimeout(() => this.#set({ wrongCount: 0 }), WRONG_DOTS_MS);
      }
    }
  }

  #isPin = () => this.#config.method === 'pin';
  #isBusy = () => this.#state.phase === 'verifying' || this.#state.phase === 'success';
  #isComplete = () => (this.#isPin() ? PIN_PATTERN.test(this.#state.value) : this.#state.value !== '');

  #enterPin(digits: string) {
    // The edit must come first, because submitting reads the value from the state.
    this.#edit(digits);
    // Only the exact length submits: with 6 as the known length, a pasted PIN of 8 digits waits
    // for Enter.
    if (digits.length === this.#config.autoAt && !this.#state.autoPaused) void this.submit('auto');
  }

  #edit(value: string) {
    // While a submit is running the phase and message stay as they are, so a change of method that
    // empties the value cannot end the verifying phase.
    this.#set({ value, hint: null, wrongCount: 0, ...(!this.#isBusy() && { phase: 'idle', message: null }) });
  }

  #showHint(hint: PadState['hint']) {
    // A new hint gets its full time instead of ending with the timer of the one before.
    clearTimeout(this.#hintTimer);
    this.#set({ hint });
    this.#hintTimer = setTimeout(() => this.#set({ hint: null }), HINT_MS);
  }

  #set(change: Partial<PadState>) {
    this.#state = { ...this.#state, ...change };
    this.#changed.emit();
  }
}
