// Short messages after an action. The queue and its clock are here; toast-view.tsx draws the newest one.

import { shortenText } from '../../../shared/base/cut-text';
import type { Lang } from '../../../shared/base/language';
import { cleanErrorText } from '../../state/bridge/error-text';
import { createUiStore } from '../../state/store/ui-store';
import { getTranslator } from '../../texts/ui-translator';

export type ToastKind = 'success' | 'info' | 'warning' | 'error' | 'progress';
export type ToastAction = { label: string; onClick: () => void };
export type Toast = {
  readonly id: string;
  readonly kind: ToastKind;
  readonly title: string;
  readonly description?: string;
  readonly action?: ToastAction;
  readonly onClosed?: () => void;
  /** 0 stays until it is dismissed. */
  readonly duration: number;
  /** Grows when the same id is pushed again. */
  readonly version: number;
  readonly createdAt: number;
  /** What the texts are written in; the user may switch while the toast is up. */
  readonly lang: Lang;
};
export type ToastOptions = {
  /** A toast with the same id is replaced, so that repeated outcomes don't pile up. */
  id?: string | number;
  description?: string;
  action?: ToastAction;
  /** The person has put it away. It may also go by itself, with a lock for instance. */
  onClosed?: () => void;
  duration?: number;
};

const MAX_TOASTS = 5;
const MAX_TEXT_CHARS = 500;
const SHORT_MS = 4_500;
const LONG_MS = 8_000;

/** Newest last. While `paused`, no toast runs out of time. */
export const useToastStore = createUiStore<{ toasts: readonly Toast[]; paused: boolean }>({
  toasts: [],
  paused: false,
});
export const newestToast = ({ toasts }: { toasts: readonly Toast[] }) => toasts.at(-1);

type Countdown = { timer?: ReturnType<typeof setTimeout>; remainingMs: number; startedAt: number };
const countdowns = new Map<string, Countdown>();
let lastId = 0;

function start(id: string, countdown: Countdown) {
  countdown.startedAt = Date.now();
  countdown.timer = setTimeout(() => dismissToast(id), countdown.remainingMs);
}

function stopCountdown(id: string) {
  clearTimeout(countdowns.get(id)?.timer);
  countdowns.delete(id);
}

const cleanText = (text = '') => shortenText(text.trim(), MAX_TEXT_CHARS);

/** Answers the toast's id, or null when there is nothing to say. */
export function pushToast(input: ToastOptions & { kind: ToastKind; title: string; duration: number }): string | null {
  const title = cleanText(input.title);
  if (!title) return null;
  const id = input.id === undefined ? `t${++lastId}` : String(input.id);
  const description = cleanText(input.description);
  const duration = Math.max(0, input.duration);
  const { toasts, paused } = useToastStore.getState();
  const before = toasts.find((toast) => toast.id === id);
  const toast: Toast = {
    id,
    kind: input.kind,
    title,
    ...(description && { description }),
    ...(input.action && { action: input.action }),
    ...(input.onClosed && { onClosed: input.onClosed }),
    duration,
    version: (before?.version ?? 0) + 1,
    createdAt: before?.createdAt ?? Date.now(),
    lang: getTranslator().lang,
  };

  const queue = [...toasts.filter((other) => other !== before), toast];
  for (const dropped of queue.slice(0, -MAX_TOASTS)) stopCountdown(dropped.id);
  stopCountdown(id);
  if (duration > 0) {
    const countdown: Countdown = { remainingMs: duration, startedAt: Date.now() };
    countdowns.set(id, countdown);
    if (!paused) start(id, countdown);
  }
  useToastStore.setState({ toasts: queue.slice(-MAX_TOASTS) });
  return id;
}

/** Without an id it removes all. */
function dismissToast(id?: string) {
  for (const each of id === undefined ? [...countdowns.keys()] : [id]) stopCountdown(each);
  useToastStore.setState((state) => {
    const toasts = id === undefined ? [] : state.toasts.filter((toast) => toast.id !== id);
    return toasts.length === state.toasts.length ? state : { toasts };
  });
}

/** By the person's own hand. */
export function closeToast({ id, onClosed }: Toast) {
  dismissToast(id);
  onClosed?.();
}

/** Pointing at one toast holds the time of all. */
export function pauseToasts(paused: boolean) {
  if (useToastStore.getState().paused === paused) return;
  for (const [id, countdown] of countdowns) {
    if (paused) {
      clearTimeout(countdown.timer);
      countdown.remainingMs = Math.max(0, countdown.remainingMs - (Date.now() - countdown.startedAt));
    } else {
      start(id, countdown);
    }
  }
  useToastStore.setState({ paused });
}

const show =
  (kind: ToastKind, duration: number) =>
  (title: string, options: ToastOptions = {}) =>
    pushToast({ kind, title, ...options, duration: options.duration ?? duration });

/** The one way in which the page reports an outcome. */
export const toast = Object.freeze({
  success: show('success', SHORT_MS),
  info: show('info', SHORT_MS),
  warning: show('warning', LONG_MS),
  progress: show('progress', LONG_MS),
  /** Adds what a user may read of the error, unless the options describe it. */
  error(title: string, error?: unknown, options: ToastOptions = {}) {
    return show('error', LONG_MS)(title, { description: cleanErrorText(error), ...options });
  },
  dismiss: dismissToast,
});
