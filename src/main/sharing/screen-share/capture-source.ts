// What a service can show to others.
import type { Page, ScreenSource } from '../../../host/api';

export type ServiceSource = {
  readonly kind: 'service';
  readonly label: string;
  readonly instanceId: string;
  readonly page: Page;
};
export type CaptureSource =
  { readonly kind: ScreenSource['kind']; readonly label: ''; readonly screen: ScreenSource } | ServiceSource;

/** The desktop takes its own sign of a captured screen away, too. */
export function releaseSource(source: CaptureSource) {
  if (source.kind !== 'service') source.screen.stop();
}
