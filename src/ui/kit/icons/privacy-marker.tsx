// A dot on a service's icon: it has its own way to the network, or its own filter.
import { Globe, KeyRound, Shield } from 'lucide-react';
import { cn } from '../controls/class-names';
import type { ServicePrivacy } from './service-privacy';

/**
 * Two choices are made apart from each other here: the tone puts an error first, then a network,
 * then ad blocking, while the glyph depends on the kind of network alone.
 */
const TONES = {
  error: 'bg-[#e11d48] text-white',
  network: 'bg-[#0e7490] text-white',
  adblock: 'border border-line-strong bg-raised text-success',
} as const;

export type PrivacyMarkerProps = {
  privacy: Pick<ServicePrivacy, 'kind' | 'profileError' | 'adblockOwn'>;
  /** Its place and size. */
  className?: string;
  testId?: string;
};

export function PrivacyMarker({ privacy: { kind, profileError, adblockOwn }, className, testId }: PrivacyMarkerProps) {
  if (kind === null && !adblockOwn) return null;
  // With kind 'vpn' and profileError true, the key stays but turns red; with 'proxy' and no error
  // it is a globe on teal. 'adblock' is reached only when kind is null.
  const tone = profileError ? 'error' : kind ? 'network' : 'adblock';
  const Glyph = kind === 'vpn' ? KeyRound : kind === 'proxy' ? Globe : Shield;
  return (
    <span
      aria-hidden
      data-kind={kind ?? 'adblock'}
      data-tone={tone}
      data-testid={testId}
      className={cn('pointer-events-none flex size-4 items-center justify-center rounded-full', TONES[tone], className)}
    >
      <Glyph strokeWidth={2.4} className="size-[62%]" />
    </span>
  );
}
