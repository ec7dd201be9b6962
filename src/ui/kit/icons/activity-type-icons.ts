// The glyphs of the hub's commands in the activity log.
import {
  Activity,
  BookOpen,
  Bot,
  Download,
  Inbox,
  LayoutList,
  Lock,
  type LucideIcon,
  RotateCw,
  Send,
} from 'lucide-react';
import type { HubCommandType } from '../../../shared/assistant/command-types';

const ACTIVITY_TYPE_ICONS: Partial<Record<HubCommandType, LucideIcon>> = {
  'message.send': Send,
  'conversation.read': BookOpen,
  'unread.list': Inbox,
  'service.reload': RotateCw,
  'app.lock': Lock,
  'ai.set_paused': Bot,
  'app.status': Activity,
  'app.update': Download,
};

export const activityTypeIcon = (type: HubCommandType): LucideIcon => ACTIVITY_TYPE_ICONS[type] ?? LayoutList;
