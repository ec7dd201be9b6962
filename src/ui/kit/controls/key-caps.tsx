// The keys of a shortcut, drawn as key caps.
import { cn } from './class-names';

export const KeyCap = ({ children }: { children: string }) => (
  <kbd className="inline-flex h-[18px] min-w-[18px] items-center justify-center rounded-xs border border-line-strong bg-hover px-1 font-medium font-sans text-[10.5px] text-muted leading-none">
    {children}
  </kbd>
);

export type KeyCapsProps = { keys: readonly string[]; className?: string; testId?: string };

export const KeyCaps = ({ keys, className, testId }: KeyCapsProps) => (
  <span data-testid={testId} className={cn('inline-flex items-center gap-0.5 align-middle', className)}>
    {keys.map((key) => (
      <KeyCap key={key}>{key}</KeyCap>
    ))}
  </span>
);
