// The look of a screen that stands between the user and all services: one column under the brand's mark.
import type { LucideIcon } from 'lucide-react';
import { type ReactNode, useEffect, useId, useRef } from 'react';
import { cn } from '../../kit/controls/class-names';
import { TONE_TEXT, type Tone } from '../../kit/controls/tone';
import { LogoMark } from '../../kit/icons/brand-mark';
import { OVERLAY_LINGER_MS, useOverlayLease } from '../../logic/view-host/overlay';

export type EntryScreenProps = {
  /** On the badge of the mark. */
  Icon: LucideIcon;
  tone?: Tone;
  title?: string;
  body?: string;
  /** At the top right. */
  corner?: ReactNode;
  testId: string;
  children: ReactNode;
};

export function EntryScreen({ Icon, tone = 'accent', title, body, corner, testId, children }: EntryScreenProps) {
  const titleId = useId();
  useOverlayLease(true, 'blur', OVERLAY_LINGER_MS);
  // None of its buttons: it comes by itself, and somebody may still be writing what was meant for a service.
  const screen = useRef<HTMLElement>(null);
  useEffect(() => screen.current?.focus(), []);
  return (
    <main
      ref={screen}
      tabIndex={-1}
      aria-labelledby={title && titleId}
      data-testid={testId}
      className="relative h-full outline-none"
    >
      <div aria-hidden className="absolute inset-0 bg-radial-[60%_45%_at_50%_0%] from-accent-soft to-transparent" />
      <div className="relative flex h-full flex-col overflow-y-auto px-6 py-6">
        <div className="m-auto flex w-full max-w-[440px] flex-col gap-4">
          <header className="flex flex-col items-center text-center">
            {/* In the smallest window the buttons need its room. */}
            <span className="relative mb-4 [@media(max-height:639px)]:hidden">
              <LogoMark size={60} animation="intro" />
              <span className="absolute -right-2 -bottom-2 flex size-6.5 items-center justify-center rounded-full border border-line bg-raised shadow-low">
                <Icon aria-hidden className={cn('size-3.5', TONE_TEXT[tone])} />
              </span>
            </span>
            {title && (
              <h1 id={titleId} className="text-balance font-semibold text-headline wrap-anywhere">
                {title}
              </h1>
            )}
            {body && <p className="mt-1.5 text-balance text-body text-muted">{body}</p>}
          </header>
          {children}
        </div>
        {/* Beside the title, or above it where there is no room. */}
        {corner && (
          <div className="max-sm:order-first max-sm:mb-3 max-sm:self-end sm:absolute sm:top-3 sm:right-4">{corner}</div>
        )}
      </div>
    </main>
  );
}
