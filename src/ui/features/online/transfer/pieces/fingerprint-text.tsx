// A fingerprint, made to be compared with the one on another screen.
import { cn } from '../../../../kit/controls/class-names';

export const FingerprintText = ({ value, size }: { value: string; size: 'sm' | 'lg' }) => (
  <span
    role="img"
    aria-label={[...value.replaceAll('-', '')].join(' ')}
    className={cn(
      'block select-all font-bold font-mono text-foreground',
      size === 'lg' ? 'text-title tracking-wider' : 'text-caption',
    )}
  >
    {value.replaceAll('-', '·')}
  </span>
);
