// The hub's time. It is taken from the hello and runs on the monotonic clock, since the computer's own time of day
// may be off by minutes and may jump.
import { isHubTime } from '../frames/hello';

export const SKEW_WARN_MS = 120_000;

export class HubClock {
  readonly #wall: () => number;
  readonly #mono: () => number;
  #anchor: { hubMs: number; mono: number; wall: number } | null = null;

  constructor(wall: () => number, mono: () => number = () => performance.now()) {
    this.#wall = wall;
    this.#mono = mono;
  }

  /** Answers how far the hub is ahead; null, and nothing changes, when the text is no time. */
  update(serverTime: string): number | null {
    if (!isHubTime(serverTime)) return null;
    this.#anchor = { hubMs: Date.parse(serverTime), mono: this.#mono(), wall: this.#wall() };
    return this.#anchor.hubMs - this.#anchor.wall;
  }

  /** On some systems the monotonic clock stands still during sleep; the time of day tells for how long. */
  onResume(): void {
    const anchor = this.#anchor;
    if (!anchor) return;
    const [mono, wall] = [this.#mono(), this.#wall()];
    this.#anchor = { hubMs: anchor.hubMs + Math.max(mono - anchor.mono, wall - anchor.wall), mono, wall };
  }

  isKnown = (): boolean => this.#anchor !== null;
  offset = (): number => (this.#anchor ? this.hubNow() - this.#wall() : 0);
  isSkewed = (): boolean => Math.abs(this.offset()) > SKEW_WARN_MS;

  hubNow = (): number => (this.#anchor ? this.#anchor.hubMs + this.#mono() - this.#anchor.mono : this.#wall());
  toLocal = (hubMs: number): number => hubMs - this.offset();
  toHub = (localMs: number): number => localMs + this.offset();

  monoNow = (): number => this.#mono();
  monoToHub = (monoMs: number): number => this.hubNow() - (this.#mono() - monoMs);
}
