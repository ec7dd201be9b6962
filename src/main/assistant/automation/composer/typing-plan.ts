// Cuts a message into the small pieces in which a person would type it, and spreads them over time.
import type { TypingPlan } from '../../send-guard/send-ticket';

export const TYPING_CHUNK_MIN = 2;
export const TYPING_CHUNK_MAX = 6;
export const TYPING_MAX_CHUNKS = 48;

/** `units` counts characters as a reader sees them: a flag is one. */
export type TypingStep = { kind: 'text'; text: string; units: number } | { kind: 'break' };

const clamp01 = (draw: number) => (Number.isFinite(draw) ? Math.min(0.999999, Math.max(0, draw)) : 0);

export function planTypingSteps(text: string, random: () => number, budget = TYPING_MAX_CHUNKS): TypingStep[] {
  const segmenter = new Intl.Segmenter();
  const lines = text.split('\n');
  const steps: TypingStep[] = [];
  // Every line that has a text needs one chunk, whatever is left of the budget.
  let spare = budget - lines.filter(Boolean).length;
  for (const [index, line] of lines.entries()) {
    if (index > 0) steps.push({ kind: 'break' });
    const rest = Array.from(segmenter.segment(line), ({ segment }) => segment);
    while (rest.length > 0) {
      const drawn = TYPING_CHUNK_MIN + Math.floor(clamp01(random()) * (TYPING_CHUNK_MAX - TYPING_CHUNK_MIN + 1));
      const chunk = rest.splice(0, spare > 0 ? drawn : rest.length);
      if (rest.length > 0) spare--;
      steps.push({ kind: 'text', text: chunk.join(''), units: chunk.length });
    }
  }
  return steps;
}

export const typingUnits = (steps: readonly TypingStep[]) =>
  steps.reduce((sum, step) => sum + (step.kind === 'text' ? step.units : 1), 0);

export function typingDurationMs(units: number, { cpsMin, cpsMax, maxMs, scale }: TypingPlan, random: () => number) {
  const slowest = Math.max(1, Math.min(cpsMin, cpsMax));
  const speed = slowest + (Math.max(slowest, cpsMax) - slowest) * clamp01(random());
  const wantedMs = (units / speed) * 1_000 * (Number.isFinite(scale) && scale > 0 ? scale : 1);
  return Math.max(0, Math.min(wantedMs, Number.isFinite(maxMs) ? maxMs : 0));
}

/** Counts from the start, so the time that the page takes for a step is part of the plan. */
export class TypingClock {
  readonly #totalUnits: number;
  readonly #totalMs: number;
  readonly #now: () => number;
  readonly #startMs: number;
  #done = 0;

  constructor(totalUnits: number, totalMs: number, now: () => number = Date.now) {
    this.#totalUnits = totalUnits;
    this.#totalMs = totalMs;
    this.#now = now;
    this.#startMs = now();
  }

  advance(units: number) {
    this.#done = Math.min(this.#totalUnits, this.#done + units);
  }

  waitMs() {
    if (this.#totalUnits === 0) return 0;
    return Math.max(0, this.#startMs + (this.#totalMs * this.#done) / this.#totalUnits - this.#now());
  }
}
