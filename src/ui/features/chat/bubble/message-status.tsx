// How far a message of our own has come, as a word and as a small drawing.
import { cn } from '../../../kit/controls/class-names';
import type { ChatTranslator } from '../../../texts/chat/chat-translator';
import type { ChatMessage } from '../store/chat-store';

type Status = ChatMessage['status'];

export function statusText({ t }: ChatTranslator, { localOnly, uncertain, held, status }: ChatMessage): string {
  if (localOnly && uncertain) return t('status.confirming');
  if (localOnly && held) return t('status.held');
  return t(`status.${status}`);
}

/** `readers` are the names of those in a group who have read it. */
export const statusWithReaders = (translator: ChatTranslator, message: ChatMessage, readers: readonly string[]) =>
  message.status === 'read' && readers.length > 0
    ? translator.t('status.readBy', { names: readers.join(', ') })
    : statusText(translator, message);

const OPEN_RING = 'M19.4 9A8 8 0 1 0 20 12';
const DRAWINGS: Readonly<Record<Status, string>> = {
  queued: OPEN_RING,
  sending: OPEN_RING,
  sent: 'M5 12.5l4.6 4.6L19 7.5',
  delivered: 'M1.5 12.5l4.6 4.6L15.5 7.5M11.5 16.1l1 1L22 7.5',
  read: 'M16.8 5.6A8 8 0 1 0 16.8 18.4L21.5 8',
  failed: 'M6.4 6.3a8 8 0 1 0 11.2 0M12 4v8.5M12 16.4v.1',
};

export type DeliveryStatusGlyphProps = { status: Status; label: string; size?: number };

export const DeliveryStatusGlyph = ({ status, label, size = 16 }: DeliveryStatusGlyphProps) => (
  <span role="img" aria-label={label} title={label} data-status={status} className="inline-flex shrink-0">
    <svg
      aria-hidden
      viewBox="0 0 24 24"
      width={size}
      height={size}
      fill="none"
      stroke="currentColor"
      strokeWidth="1.75"
      strokeLinecap="round"
      strokeLinejoin="round"
      className={cn(status === 'read' && 'text-accent-text', status === 'failed' && 'text-danger')}
    >
      <path d={DRAWINGS[status]} />
      {status === 'read' && (
        <circle cx="12" cy="12" r="2.6" fill="currentColor" stroke="none" className="animate-fade-in" />
      )}
    </svg>
  </span>
);
