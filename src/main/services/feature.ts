// The life of a feature inside the application, and what the core itself asks of some of them. What a feature says to
// the main window's page is told elsewhere.

import type { ActivityEntry } from '../../shared/assistant/activity-entry';
import type { Unsubscribe } from '../../shared/base/event';
import type { HubConnection } from '../../shared/online/hub-status';
import type { LockStatus } from '../../shared/privacy/lock-status';
import type { ScreenShareSourceKind } from '../../shared/sharing/call-contract';
import type { FeatureHook } from './views/hooks/feature-hook';
import type { ScreenShare } from './views/views-deps';

/** Everything is optional: most features need little of it. */
export type Feature = {
  /** Takes part in every service view. */
  readonly viewHook?: FeatureHook;

  // Features start one after the other once the main window was made, and stop all at once.
  /** These must have started, or this one stays off. */
  readonly needs?: readonly string[];
  start?(): void;
  /** The application waits a few seconds for it. */
  stop?(): void | Promise<void>;
  /** Service views cannot do without it, so it stops only when they are gone. */
  readonly carriesViews?: boolean;

  // Around the installation of an update, which replaces the program's files.
  pauseForUpdate?(): Promise<void>;
  /** The update was not installed after all. */
  resumeAfterUpdate?(): void;

  // Somebody else takes over this computer's data, which is wiped before.
  /** Before the services are removed: that must not reach the former owner's other computers. */
  stopSharing?(): Promise<void>;
  clearLocalData?(): void | Promise<void>;
};

type Changing = { onChange(listener: () => void): Unsubscribe };

/** What the core must know to keep hidden what is hidden, and to show what is unread. */
export type NeededFeatures = {
  readonly lock: {
    status(): LockStatus;
    isLocked(): boolean;
    isServiceLocked(id: string): boolean;
    /** Notifications must not tell what they are about. */
    contentHidden(): boolean;
    noteActivity(): void;
    lockNow(reason: 'shortcut' | 'tray' | 'system'): void;
  } & Changing;
  readonly privacyScreen: { isActive(): boolean; requiresAuthNow(): boolean; toggle(): unknown } & Changing;
  readonly owner: { state(): unknown; awaitingEvaluation(): boolean } & Changing;
  readonly hub: { status(): { readonly connection: HubConnection } } & Changing;
  /** Tells of each new state of a command that the assistant gives. */
  readonly activity: { onEntry(listener: (entry: ActivityEntry) => void): Unsubscribe };
  readonly network: { list(): ReadonlyArray<{ readonly id: string }> };
  readonly screenShare: Omit<ScreenShare, 'status'> & {
    status(): {
      readonly enabled: boolean;
      readonly shares: ReadonlyArray<{
        readonly shareId: string;
        readonly instanceId: string;
        readonly serviceName: string;
        readonly sourceKind: ScreenShareSourceKind;
      }>;
    };
    /** One share by its id, or "all". */
    stopSharing(target: string): unknown;
  } & Changing;
  readonly liveView: { isActive(): boolean } & Changing;
  readonly diagnostics: { record(event: { kind: 'main_exception'; error_class: string }): void };
  readonly chat: { badgeCount(): number; noticePending(): boolean; onChange(listener: () => void): Unsubscribe };
};
