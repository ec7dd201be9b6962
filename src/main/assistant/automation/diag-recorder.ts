// Notes how far one command came in a page, and which selectors still fit.
import {
  type AutomationDiag,
  DIAG_KEY_PATTERN,
  type DiagStep,
  sanitizeAutomationDiag,
} from '../../../shared/assistant/automation-diag';
import { AUTOMATION_DIAG_LIMITS } from '../../../shared/assistant/automation-policy';

const { countKeysMax, countMin, countMax } = AUTOMATION_DIAG_LIMITS;

export class DiagRecorder {
  readonly #selectorVersion: string;
  readonly #matched = new Map<string, number>();
  #step: DiagStep;
  #isDegraded = false;
  #hasReloaded = false;

  constructor(selectorVersion: string, firstStep: DiagStep = 'ensure_app') {
    this.#selectorVersion = selectorVersion;
    this.#step = firstStep;
  }

  get lastStep() {
    return this.#step;
  }

  step(step: DiagStep) {
    this.#step = step;
  }

  /** Takes the `idx` of a page's reading. The last reading of a key wins. */
  match(index: unknown) {
    if (typeof index !== 'object' || index === null) return;
    for (const [key, value] of Object.entries(index)) {
      if (!DIAG_KEY_PATTERN.test(key) || !Number.isFinite(value)) continue;
      if (!this.#matched.has(key) && this.#matched.size >= countKeysMax) continue;
      const position = Math.min(countMax, Math.max(countMin, Math.trunc(value)));
      this.#matched.set(key, position);
      if (position > 0) this.#isDegraded = true;
    }
  }

  reload() {
    this.#hasReloaded = true;
  }

  degraded() {
    return this.#isDegraded;
  }

  toDiag(): AutomationDiag | null {
    return sanitizeAutomationDiag({
      sel: this.#selectorVersion,
      step: this.#step,
      matched: Object.fromEntries(this.#matched),
      degraded: this.#isDegraded,
      reload: this.#hasReloaded,
    });
  }
}
