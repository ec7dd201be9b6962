// Whether the chat reaches its server.
import { StatusDot } from '../../../kit/settings-widgets/status-dot';
import { useHvChatTranslator } from '../../../texts/chat/chat-translator';
import { useHvChatClientStore } from '../store/chat-store';

const TONES = { connected: 'success', connecting: 'warning', offline: 'danger' } as const;

export function ConnectionStatus() {
  const { t, tp } = useHvChatTranslator();
  const connection = useHvChatClientStore(({ status }) => status.connection);
  const outbox = useHvChatClientStore(({ status }) => status.outbox);
  const isReady = useHvChatClientStore(({ status }) => status.phase === 'ready');
  if (!isReady) return null;
  const isQueued = connection === 'offline' && outbox > 0;
  return (
    <span role="status" className="flex shrink-0 items-center gap-1.5 text-caption text-muted">
      <StatusDot tone={TONES[connection]} />
      {isQueued ? tp('top.offlineQueued', outbox) : t(`top.${connection}`)}
    </span>
  );
}
