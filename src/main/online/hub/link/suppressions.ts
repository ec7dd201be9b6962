// A hub that ends the link over one of our optional frames would do so again and again. That type of frame is held
// back for a while, so that commands still get through.
import type { Logger } from '../../../base/logging/log';

export const SUSPECT_WINDOW_MS = 10_000;
export const SUPPRESS_MS = 30 * 60_000;
const MAX_RECENT = 50;

const OPTIONAL_TYPES = ['inventory', 'event', 'inbox', 'call', 'live_view'] as const;
export type OptionalFrameType = (typeof OPTIONAL_TYPES)[number];
export type Suppressions = ReturnType<typeof createSuppressions>;

const asOptional = (type: string) => OPTIONAL_TYPES.find((known) => known === type);

export const frameNamedIn1008 = (reason: string): string | null =>
  /^protocol error:\s*([a-z_]+)/i.exec(reason.trim())?.[1]?.toLowerCase() ?? null;

export function createSuppressions({ now, log }: { now: () => number; log: Pick<Logger, 'warn'> }) {
  const until = new Map<OptionalFrameType, number>();
  const ended = new Set<OptionalFrameType>();
  let sent: Array<{ type: OptionalFrameType; at: number }> = [];

  const recent = () => sent.filter(({ at }) => now() - at <= SUSPECT_WINDOW_MS);

  function isSuppressed(type: OptionalFrameType): boolean {
    const end = until.get(type);
    if (end === undefined) return false;
    if (end > now()) return true;
    until.delete(type);
    ended.add(type);
    log.warn('penghentian frame tambahan berakhir; dicoba lagi', { type });
    return false;
  }

  function suspectsFor1008(reason: string): OptionalFrameType[] {
    const name = frameNamedIn1008(reason);
    const lately = [...new Set(recent().map(({ type }) => type))];
    if (name === null) return lately;
    // A hub that does not know a frame is older than the newest of them.
    if (name === 'unknown') return lately.filter((type) => type === 'call');
    return OPTIONAL_TYPES.filter((type) => type === name);
  }

  return Object.freeze({
    isSuppressed,

    /** Whether a frame of this type may go out now; if so, it is noted as sent. */
    admit(frameType: string): boolean {
      const type = asOptional(frameType);
      if (!type) return true;
      if (isSuppressed(type)) return false;
      sent = recent();
      if (sent.length < MAX_RECENT) sent.push({ type, at: now() });
      return true;
    },

    /** Suppresses the types that a close with 1008 blames, and answers them. */
    blame(closeReason: string): OptionalFrameType[] {
      const suspects = suspectsFor1008(closeReason).filter((type) => !isSuppressed(type));
      for (const type of suspects) until.set(type, now() + SUPPRESS_MS);
      return suspects;
    },

    /** The types whose suppression has ended since this was last asked. */
    takeEnded(): OptionalFrameType[] {
      const types = OPTIONAL_TYPES.filter((type) => !isSuppressed(type) && ended.has(type));
      ended.clear();
      return types;
    },

    forgetSent() {
      sent = [];
    },
    clear: () => until.clear(),
  });
}
