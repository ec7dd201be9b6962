// A host in a text of our own.
import { cn } from '../../kit/controls/class-names';

export type HostNameProps = { host: string; className?: string };

/** The end of a host says whose it is, so a long one loses its beginning. */
export const HostName = ({ host, className }: HostNameProps) => (
  <span
    dir="rtl"
    title={host}
    className={cn(
      'inline-block max-w-[min(32ch,40vw)] truncate align-bottom font-medium font-mono text-caption leading-[inherit]',
      className,
    )}
  >
    <bdi dir="ltr">{host}</bdi>
  </span>
);
