// Says that something behind a name needs the user.
import { cn } from '../controls/class-names';
import type { AttentionTone } from './section-screen';

export const AttentionDot = ({ tone, className }: { tone: AttentionTone; className?: string }) => (
  <span
    aria-hidden
    data-attention={tone}
    className={cn('size-2 shrink-0 rounded-full', tone === 'danger' ? 'bg-danger-mark' : 'bg-accent', className)}
  />
);
