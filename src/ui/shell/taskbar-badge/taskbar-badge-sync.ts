// Keeps the number on the Windows taskbar in step with what is unread. Elsewhere the core counts for itself.
import { useEffect } from 'react';
import { getBridge } from '../../state/bridge/bridge';
import { useHvChatShellStore } from '../../state/chat/hv-chat-shell-store';
import { useAppStore } from '../../state/store/app-store';
import { MAX_BADGE, serviceBadgeTotal } from '../../state/store/counts';
import { TaskbarBadge } from './taskbar-badge';

function drawBadge(count: number): string | null {
  try {
    return TaskbarBadge(count, document.createElement('canvas'));
  } catch (error) {
    console.error('[badge] gagal menggambar', error);
    return null;
  }
}

export function TaskbarBadgeSync() {
  const isWanted = useAppStore(({ appInfo, phase }) => appInfo.platform === 'win32' && phase === 'ready');
  const serviceUnread = useAppStore(({ services, states }) => (isWanted ? serviceBadgeTotal(services, states) : 0));
  const chatUnread = useHvChatShellStore(({ unread }) => unread);
  const total = Math.min(MAX_BADGE, serviceUnread + chatUnread);

  useEffect(() => {
    if (!isWanted) return;
    try {
      getBridge().send('badge:overlay', drawBadge(total), total);
    } catch (error) {
      console.error('[badge] gagal mengirim', error);
    }
  }, [isWanted, total]);
  return null;
}
