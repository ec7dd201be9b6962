// Whether a service's page may capture the screen or fill the window. Both need a person who has just used that page.
import { SCREEN_SHARE_LIMITS } from '../../../../shared/sharing/call-contract';

/** What both decisions look at. */
export type PresenceFacts = {
  isAppLocked: boolean;
  isPrivacyActive: boolean;
  isServiceLocked: boolean;
  isRemoteControlled: boolean;
  isVisible: boolean;
  isWindowFocused: boolean;
  /** Null: never. */
  localInputAgeMs: number | null;
  lastInputRemote: boolean;
};

export type CaptureFacts = PresenceFacts & {
  catalogAllows: boolean;
  fromAllowedHost: boolean;
  /** The page around the frame that asks has left the service's hosts. */
  isOffHost: boolean;
  /** The service's session is on its way to another computer. */
  isTransferring: boolean;
  isAutomated: boolean;
};
/** What only the screen-share feature knows. */
export type ShareFacts = {
  settingEnabled: boolean;
  isServerOff: boolean;
  isPickerOpen: boolean;
  requestsLastMinute: number;
  /** The service captured without the picker in this run. */
  violationBlocked: boolean;
};

type CaptureRule<Reason> = readonly [reason: Reason, applies: boolean];
const firstOf = <Reason>(rules: ReadonlyArray<CaptureRule<Reason>>): Reason | null =>
  rules.find(([, applies]) => applies)?.[0] ?? null;

const hasActivation = ({ localInputAgeMs, lastInputRemote }: PresenceFacts) =>
  localInputAgeMs !== null &&
  localInputAgeMs >= 0 &&
  localInputAgeMs <= SCREEN_SHARE_LIMITS.activationMs &&
  !lastInputRemote;

export type GateReason = 'locked' | 'privacy' | 'service_locked' | 'transfer';
export type CaptureRefusal =
  | 'catalog'
  | 'disabled'
  | 'host'
  | GateReason
  | 'remote_control'
  | 'no_activation'
  | 'not_visible'
  | 'busy'
  | 'rate'
  | 'violation_blocked'
  | 'ai_busy';

const lastingRules = (facts: CaptureFacts, share: ShareFacts) =>
  [
    ['catalog', !facts.catalogAllows],
    ['disabled', !share.settingEnabled || share.isServerOff],
    ['host', !facts.fromAllowedHost || facts.isOffHost],
    ['locked', facts.isAppLocked],
    ['privacy', facts.isPrivacyActive],
    ['service_locked', facts.isServiceLocked],
    ['transfer', facts.isTransferring],
  ] as const;

/** Why a capture is refused; null: it may go on. */
export const decideDisplayCapture = (facts: CaptureFacts, share: ShareFacts): CaptureRefusal | null =>
  firstOf<CaptureRefusal>([
    ...lastingRules(facts, share),
    ['remote_control', facts.isRemoteControlled],
    ['no_activation', !hasActivation(facts)],
    ['not_visible', !facts.isVisible || !facts.isWindowFocused],
    ['busy', share.isPickerOpen],
    ['rate', share.requestsLastMinute >= SCREEN_SHARE_LIMITS.requestsPerMinute],
    ['violation_blocked', share.violationBlocked],
    ['ai_busy', facts.isAutomated],
  ]);

/** Whether the page may believe that it can capture. What only binds a request does not count. */
export const displayCaptureCheck = (facts: CaptureFacts, share: ShareFacts) =>
  firstOf(lastingRules(facts, share)) === null && !share.violationBlocked;

export type FullscreenFacts = PresenceFacts & { catalogAllows: boolean; settingEnabled: boolean };
export type FullscreenRefusal =
  'catalog' | 'disabled' | 'remote_control' | Exclude<GateReason, 'transfer'> | 'not_visible' | 'no_activation';

/** Why a page may not fill the window; null: it may. */
export const decideHtmlFullscreen = (facts: FullscreenFacts): FullscreenRefusal | null =>
  firstOf<FullscreenRefusal>([
    ['catalog', !facts.catalogAllows],
    ['disabled', !facts.settingEnabled],
    ['remote_control', facts.isRemoteControlled],
    ['locked', facts.isAppLocked],
    ['privacy', facts.isPrivacyActive],
    ['service_locked', facts.isServiceLocked],
    ['not_visible', !facts.isVisible || !facts.isWindowFocused],
    ['no_activation', !hasActivation(facts)],
  ]);
