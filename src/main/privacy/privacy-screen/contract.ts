// What the rest of the application may ask of the privacy screen.
import type { Unsubscribe } from '../../../shared/base/event';
import type { EventSource } from '../../base/ui-parts/event-sources';
import type { Answering } from '../../base/ui-parts/requests-from';

export type PrivacyScreen = Answering<'privacyScreen'> & {
  isActive(): boolean;
  /** Only somebody who proves who they are may leave it. */
  requiresAuthNow(): boolean;
  readonly onChange: EventSource<'privacyScreen:changed'>;
  onExitRequested(listener: () => void): Unsubscribe;
  readonly onMarketChange: EventSource<'privacyScreen:marketChanged'>;
};
