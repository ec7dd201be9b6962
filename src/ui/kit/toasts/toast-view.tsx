// One toast, as wide as there is room for.
import { CircleAlert, CircleCheck, Info, TriangleAlert, X } from 'lucide-react';
import { type FocusEvent, type PointerEvent, useEffect, useState } from 'react';
import { closeToast, pauseToasts, type Toast, type ToastKind, useToastStore } from '../../logic/toasts/toast-queue';
import { useOverlayState } from '../../logic/view-host/overlay';
import { retranslateToast } from '../../texts/retranslate';
import { useTranslator } from '../../texts/ui-translator';
import { Button } from '../controls/button';
import { cn } from '../controls/class-names';
import { holdEarlyPresses } from '../controls/early-presses';
import { Spinner } from '../controls/spinner';
import { Tooltip } from '../controls/tooltip';
import { CountPill } from '../icons/count-pill';
import type { ToastMode, ToastPlacement } from './toast-place';

const GLYPHS = {
  success: <CircleCheck aria-hidden className="text-success" />,
  info: <Info aria-hidden className="text-info" />,
  warning: <TriangleAlert aria-hidden className="text-warning" />,
  error: <CircleAlert aria-hidden className="text-danger" />,
  progress: <Spinner className="text-accent-text" />,
} satisfies Record<ToastKind, unknown>;

export const ToastKindIcon = ({ kind }: { kind: ToastKind }) => (
  <span className="flex shrink-0 [&_svg]:size-4">{GLYPHS[kind]}</span>
);

/** The toast's texts in the language the page speaks now. */
function useToastTexts(item: Toast) {
  const { lang } = useTranslator();
  const say = (text: string | undefined) => text && retranslateToast(text, item.lang, lang);
  return { title: say(item.title) ?? '', description: say(item.description), actionLabel: say(item.action?.label) };
}

export type ToastViewProps = {
  item: Toast;
  more: number;
  placement: ToastPlacement;
  mode: ToastMode;
  leaving?: boolean;
};

export function ToastView({ item, more, placement, mode, leaving = false }: ToastViewProps) {
  const { t, tp } = useTranslator();
  const { title, description, actionLabel } = useToastTexts(item);
  const isPaused = useToastStore((state) => state.paused);
  const isUnderDialog = useOverlayState((overlay) => overlay.mode === 'blur') && placement === 'titlebar';
  const whole = description ? `${title} — ${description}` : title;

  // A description that would be cut on a line of its own flows on behind the title instead.
  const [isTooLong, setIsTooLong] = useState(false);
  const measure = (line: HTMLElement | null) => {
    if (line && line.scrollWidth > line.clientWidth) setIsTooLong(true);
  };

  useEffect(() => () => pauseToasts(false), []);

  const holding = {
    onPointerEnter: () => pauseToasts(true),
    onPointerLeave: () => pauseToasts(false),
    onFocus: () => pauseToasts(true),
    onBlur: ({ currentTarget, relatedTarget }: FocusEvent<HTMLElement>) => {
      if (!currentTarget.contains(relatedTarget)) pauseToasts(false);
    },
    // An open dialog would take the press for one beside it, and close.
    onPointerDown: (event: PointerEvent) => isUnderDialog && event.stopPropagation(),
  };
  const tabIndex = isUnderDialog ? -1 : undefined;
  const motion = leaving ? 'animate-toast-out' : 'animate-toast-in';

  function act() {
    item.action?.onClick();
    closeToast(item);
  }

  if (mode === 'icon') {
    return (
      <Tooltip content={whole} side="bottom">
        <button
          type="button"
          tabIndex={tabIndex}
          aria-label={actionLabel ? `${whole}. ${actionLabel}` : whole}
          data-kind={item.kind}
          onClick={act}
          {...holding}
          className={cn(
            'no-drag pointer-events-auto relative flex size-8 shrink-0 items-center justify-center rounded-full border border-line bg-raised shadow-mid',
            item.kind === 'error' && 'border-danger-line',
            motion,
          )}
        >
          <ToastKindIcon kind={item.kind} />
          {more > 0 && (
            <CountPill
              count={more + 1}
              className="absolute -top-1 -right-1 h-4 min-w-4 bg-accent-fill px-1 text-[10px]"
            />
          )}
        </button>
      </Tooltip>
    );
  }

  const isTitleBar = placement === 'titlebar';
  const hasOwnLine = mode === 'full' && !isTitleBar && description !== undefined && !isTooLong;
  const hasTimer = item.duration > 0 && item.kind !== 'progress';
  return (
    <section
      aria-label={t('a11y.notifications')}
      data-kind={item.kind}
      data-mode={mode}
      {...holding}
      className={cn(
        'no-drag pointer-events-auto relative flex w-max min-w-[min(460px,100%)] max-w-[min(600px,100%)] items-center overflow-hidden rounded-lg border border-line bg-raised shadow-mid',
        mode === 'compact' ? 'gap-1 pl-2' : 'gap-2 pl-3',
        isTitleBar ? 'h-[34px] pr-1' : 'min-h-9 py-1 pr-1.5',
        item.kind === 'error' && 'border-danger-line',
        motion,
      )}
    >
      <ToastKindIcon kind={item.kind} />
      <Tooltip content={whole} side="bottom" sideOffset={10}>
        <div className="min-w-0 flex-1">
          <p
            className={cn(
              'font-medium text-foreground',
              isTitleBar || (description && !hasOwnLine) ? 'text-micro leading-[14px]' : 'text-caption leading-4',
              hasOwnLine ? 'truncate' : 'line-clamp-2',
            )}
          >
            {title}
            {description && !hasOwnLine && <span className="font-normal text-muted"> · {description}</span>}
          </p>
          {hasOwnLine && (
            <p ref={measure} className="truncate text-micro text-muted leading-3.5">
              {description}
            </p>
          )}
        </div>
      </Tooltip>
      {item.action && (
        <div ref={holdEarlyPresses} className="flex shrink-0">
          <Button variant="ghost" size="xs" tabIndex={tabIndex} onClick={act} className="h-6 px-1.5 text-accent-text">
            {actionLabel}
          </Button>
        </div>
      )}
      {mode === 'full' && more > 0 && (
        <span role="img" aria-label={tp('toastLane.more', more)} className="shrink-0 text-micro text-muted">
          +{more}
        </span>
      )}
      <Button
        variant="ghost"
        size="icon-xs"
        tabIndex={tabIndex}
        aria-label={t('toastLane.dismiss')}
        onClick={() => closeToast(item)}
      >
        <X aria-hidden />
      </Button>
      {hasTimer && (
        <span
          key={item.version}
          aria-hidden
          className="keep-motion absolute inset-x-0 bottom-0 h-0.5 origin-left animate-drain bg-accent opacity-70"
          style={{ animationDuration: `${item.duration}ms`, animationPlayState: isPaused ? 'paused' : 'running' }}
        />
      )}
    </section>
  );
}
