// A line that opens and closes what lies under it.
import { ChevronRight } from 'lucide-react';
import { type ReactNode, useId, useState } from 'react';
import { cn } from './class-names';

export type DisclosureProps = {
  summary: ReactNode;
  description?: ReactNode;
  children: ReactNode;
  defaultOpen?: boolean;
  className?: string;
  buttonClassName?: string;
};

export function Disclosure({
  summary,
  description,
  children,
  defaultOpen = false,
  className,
  buttonClassName,
}: DisclosureProps) {
  const [isOpen, setIsOpen] = useState(defaultOpen);
  const regionId = useId();
  return (
    <div data-open={isOpen || undefined} className={className}>
      <button
        type="button"
        aria-expanded={isOpen}
        aria-controls={regionId}
        onClick={() => setIsOpen(!isOpen)}
        className={cn(
          'no-drag flex w-full items-start gap-2 rounded-md px-2 py-2 text-left transition-colors duration-150 hover:bg-hover',
          buttonClassName,
        )}
      >
        <ChevronRight
          aria-hidden
          className={cn('mt-0.5 size-4 shrink-0 text-subtle transition-transform duration-200', isOpen && 'rotate-90')}
        />
        <span className="min-w-0 flex-1">
          <span className="block font-medium text-body-sm text-foreground">{summary}</span>
          {description && <span className="block text-caption text-muted">{description}</span>}
        </span>
      </button>
      <div id={regionId} hidden={!isOpen}>
        {children}
      </div>
    </div>
  );
}
