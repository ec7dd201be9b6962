// What the sessions stand on.
import type { LiveViewInputPolicy } from '../../../../shared/app/settings';
import type { LiveViewDesktopFrame } from '../../../../shared/sharing/live-view-frames';
import type { LiveViewHistoryEntry } from '../../../../shared/sharing/live-view-status';
import type { LiveViewEndReason, LiveViewGpuState } from '../../../../shared/sharing/live-view-vocabulary';
import type { Logger } from '../../../base/logging/log';
import type { Timers } from '../../../base/timing/timers';
import type { ViewManager } from '../../../services/views/manager/view-manager';
import type { CaptureTickets } from '../encoder/capture-tickets';
import type { EncoderHost } from '../encoder/encoder-host';
import type { RemoteInput, RemoteInputOwner } from '../input/contract';
import type { LiveViewMemberPort } from '../member-port';
import type { NoticeInfo } from '../notices/notifier';
import type { OwnerPin } from '../pin/owner-pin';
import type { LiveViewGlobalFacts, LiveViewServiceFacts, ViewState } from './session-rules';

/** Read afresh at every use. */
export type SessionPolicy = {
  global(): LiveViewGlobalFacts;
  service(id: string): LiveViewServiceFacts;
  /**
   * Null for a service it does not know. Descriptions then fall back on the id or the service
   * type.
   */
  info(id: string): { type: string; name: string } | null;
  /**
   * Feeds the choice between a live picture and the 'waking', 'loading' or 'service_error' screen.
   */
  viewState(id: string): ViewState;
  /** Whose command works in the service's page. */
  automatedBy(id: string): 'ai' | 'dashboard' | null;
  /** The services that a viewer may switch to. */
  viewable(): ReadonlyArray<{ id: string; type: string; name: string }>;
  /**
   * With compat on, a picture is captured without a target, and new sessions start with the
   * classic profile.
   */
  options(): { relayOnly: boolean; inputPolicy: LiveViewInputPolicy; lanDirect: boolean; compat: boolean };
  gpu(): LiveViewGpuState;
  accountId(): string | null;
};

/** None of them throws. */
export type SessionEffects = {
  started(info: NoticeInfo): void;
  ended(info: NoticeInfo, reason: LiveViewEndReason, durationMs: number): void;
  /** `isDisabled`: so many PINs were wrong that live view goes off. */
  pinLocked(isDisabled: boolean): void;
  history(entry: LiveViewHistoryEntry): void;
  /** The status may be another now. */
  changed(): void;
};

/**
 * All that the parts of a session reach outside their own record. Each part takes a Pick of it, so
 * its signature shows what it can touch; a part that needs more has to widen its Pick.
 */
export type LiveViewSessionDeps = {
  /** False: it was not sent. */
  sendHub(frame: LiveViewDesktopFrame): boolean;
  /**
   * Messages carry the sid, by which the encoder can tell sessions apart.
   */
  encoder: Pick<EncoderHost, 'acquire' | 'release' | 'send'>;
  /**
   * A ticket is issued for a session and a service, and the encoder is sent only its id. Revoking
   * goes by session.
   */
  tickets: Pick<CaptureTickets, 'issue' | 'revoke' | 'take'>;
  /**
   * pageId is null while the service has no page. A capture that ended for that reason leads to
   * wake.
   */
  views: Pick<
    ViewManager['remote'],
    'holdLive' | 'setRemoteControl' | 'lastLocalInputAt' | 'viewSize' | 'viewPhysical'
  > & { wake(id: string): void; pageId(id: string): number | null };
  createInput(owner: RemoteInputOwner): RemoteInput;
  policy: SessionPolicy;
  /**
   * Used when the session has no member; otherwise the team port checks the PIN and keeps the
   * counters.
   */
  pin: Pick<OwnerPin, 'attemptsLeft' | 'lockedUntil' | 'check'>;
  team: LiveViewMemberPort;
  effects: SessionEffects;
  /**
   * The desktop's fingerprint comes first. Null and a rejection both end in onBroken.
   */
  computeSas(desktop: string, viewer: string): Promise<string | null>;
  newId(): string;
  /**
   * Time of day, fit for isoTime but able to jump. Rate limits use timers.monotonicMs instead.
   */
  now(): number;
  timers: Timers;
  log: Logger;
};
