// What the rest of the application may ask of the privacy screen.
import type { Unsubscribe } from '../../../shared/base/event';
import type { MarketInterval, MarketQuote, MarketView } from '../../../shared/privacy/market';
import type {
  PrivacyExitAuth,
  PrivacyExitResult,
  PrivacyScreenStatus,
} from '../../../shared/privacy/privacy-screen-status';
import type { PrivacyMode } from '../../desktop/notifications/notification-rules';

/** What it leaves out stays as it was last asked for. */
export type MarketRequest = { quote?: MarketQuote; klines?: string | null; interval?: MarketInterval };

export type PrivacyScreen = {
  status(): PrivacyScreenStatus;
  onChange(listener: (status: PrivacyScreenStatus) => void): Unsubscribe;
  /** Fails while the feature is turned off. */
  enter(): PrivacyScreenStatus;
  exit(auth: PrivacyExitAuth | null): Promise<PrivacyExitResult>;
  toggle(): PrivacyScreenStatus;
  /** A toggle wanted to leave, but that takes the secret. */
  onExitRequested(listener: () => void): Unsubscribe;
  market(request: MarketRequest): Promise<MarketView>;
  onMarket(listener: (view: MarketView) => void): Unsubscribe;
  clearMarketCache(): void;
  isActive(): boolean;
  notificationMode(): PrivacyMode;
  setHeldCount(count: number): void;
  /** Only somebody who proves who they are may leave it. */
  requiresAuthNow(): boolean;
  start(): void;
  /** It stays on, and so does its mark for the next start. */
  stop(): void;
};
