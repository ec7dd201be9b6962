// All that the page shows of a session, and how each message of the desktop changes it.
import type { LiveViewDesktopMessage as Message } from '../../../../../shared/sharing/live-view-desktop-message';
import type { LiveViewQuality } from '../../../../../shared/sharing/live-view-limits';
import { LIVE_VIEW_V2 } from '../../../../../shared/sharing/live-view-limits';
import type { LiveViewFit } from '../../../../../shared/sharing/live-view-vocabulary';

export type Said<Kind extends Message['t']> = Extract<Message, { t: Kind }>;
export type Look = { quality: LiveViewQuality; fit: LiveViewFit; zoom: number };
export type Notice = { kind: string; detail?: string; count: number; atMs: number };
export type ViewerState = {
  /** Why it is over: an end reason, or the code of a refusal. */
  end: string | null;
  picture: MediaStream | null;
  /** Worked out here, never taken from the other end. */
  code: string | null;
  pin: { attemptsLeft: number; wasWrong: boolean; isChecking: boolean } | null;
  lockedUntil: string | null;
  /** Whose session a right PIN will end. */
  worksThere: string | null;
  isAuthorized: boolean;
  hasProfiles: boolean;
  isInterrupted: boolean;
  look: Look;
  status: Said<'status'> | null;
  services: Said<'services'>['items'];
  caps: Said<'caps'> | null;
  stats: Said<'stats'> | null;
  idleSeconds: number | null;
  notices: Notice[];
  addresses: Said<'open_url'>[];
  /** Copied or cut over there, but this browser wants a click before it takes it. */
  unclaimedText: string | null;
};

const MAX_SHOWN = 3;

export const FIRST_STATE: ViewerState = {
  end: null,
  picture: null,
  code: null,
  pin: null,
  lockedUntil: null,
  worksThere: null,
  isAuthorized: false,
  hasProfiles: false,
  isInterrupted: false,
  look: { quality: 'auto', fit: 'pas', zoom: 1 },
  status: null,
  services: [],
  caps: null,
  stats: null,
  idleSeconds: null,
  notices: [],
  addresses: [],
  unclaimedText: null,
};

/** One that comes again soon is counted, not listed twice. */
export function addNotice(notices: Notice[], { kind, detail }: Pick<Notice, 'kind' | 'detail'>, atMs: number) {
  const recent = notices.filter((notice) => atMs - notice.atMs < LIVE_VIEW_V2.toastMergeMs);
  const same = recent.find((notice) => notice.kind === kind);
  const others = recent.filter((notice) => notice !== same);
  return [...others, { kind, detail, count: (same?.count ?? 0) + 1, atMs }].slice(-MAX_SHOWN);
}

export function decideChange(state: ViewerState, message: Message, nowMs: number): Partial<ViewerState> {
  switch (message.t) {
    case 'auth_required':
      return {
        pin: { attemptsLeft: message.attempts_left, wasWrong: false, isChecking: false },
        lockedUntil: message.locked_until,
      };
    case 'auth_failed':
      return { pin: { attemptsLeft: message.attempts_left, wasWrong: true, isChecking: false } };
    case 'auth_locked':
      return { pin: { attemptsLeft: 0, wasWrong: false, isChecking: false }, lockedUntil: message.until };
    case 'auth_ok':
      return {
        pin: null,
        lockedUntil: null,
        isAuthorized: true,
        hasProfiles: message.features?.includes('prefs') ?? false,
      };
    case 'status':
      return { status: message };
    case 'services':
      return { services: message.items };
    case 'caps':
      return { caps: message };
    case 'stats':
      return { stats: message };
    case 'idle_warning':
      return { idleSeconds: message.seconds };
    case 'notice':
      return { notices: addNotice(state.notices, message, nowMs) };
    case 'copy_result':
      return 'error' in message ? { notices: addNotice(state.notices, { kind: `copy_${message.error}` }, nowMs) } : {};
    case 'open_url':
      return { addresses: [...state.addresses, message].slice(-MAX_SHOWN) };
    default:
      return {};
  }
}

/** As the application writes the session code, so that the two are easy to compare. */
export const spacedCode = (code: string) => `${code.slice(0, 3)} ${code.slice(3)}`;
