// Who gave a command: the assistant or the web dashboard, and there perhaps a member of the team.
import { Globe, type LucideIcon, Sparkles, UserRound } from 'lucide-react';
import type { ActivityEntry } from '../../../shared/assistant/activity-entry';
import { teamMemberName, teamStatusResource } from '../../state/live-resources/team-status';
import { useTranslator } from '../../texts/ui-translator';
import { cn } from '../controls/class-names';

type MarkProps = { Icon: LucideIcon; text: string; hint: string; isAccented: boolean };

const Mark = ({ Icon, text, hint, isAccented }: MarkProps) => (
  <span title={hint} className={cn('inline-flex min-w-0 items-center gap-1', isAccented && 'text-accent-text')}>
    <Icon aria-hidden className="size-3 shrink-0" />
    <span className="truncate">{text}</span>
  </span>
);

export function ActivityOriginBadge({ origin = 'ai' }: Pick<ActivityEntry, 'origin'>) {
  const { t } = useTranslator();
  const isWeb = origin === 'web';
  const key = isWeb ? 'activity.origin.web' : 'activity.origin.ai';
  return <Mark Icon={isWeb ? Globe : Sparkles} text={t(key)} hint={t(`${key}Label`)} isAccented={isWeb} />;
}

export function ActivityActorLabel({ memberId }: { memberId: string }) {
  const { t } = useTranslator();
  const name = teamStatusResource.use(() => teamMemberName(memberId)) ?? t('activity.actor.memberFallback');
  const [text, hint] = [t('activity.actor.by', { name }), t('activity.actor.byLabel', { name })];
  return <Mark Icon={UserRound} text={text} hint={hint} isAccented />;
}
