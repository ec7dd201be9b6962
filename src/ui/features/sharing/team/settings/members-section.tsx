// The members of the owner's team, and what each has for a PIN on this computer.
import { Check } from 'lucide-react';
import { useState } from 'react';
import { Button } from '../../../../kit/controls/button';
import { cn } from '../../../../kit/controls/class-names';
import { ConfirmDialog } from '../../../../kit/dialogs/confirm-dialog';
import { StatusBadge } from '../../../../kit/icons/status-badge';
import { SettingAnchor } from '../../../../kit/settings-widgets/setting-row';
import { SettingsSection } from '../../../../kit/settings-widgets/settings-section';
import { toast } from '../../../../logic/toasts/toast-queue';
import { clearTeamMemberPin } from '../../../../state/live-resources/team-status';
import type { TeamMember } from '../../../../state/live-resources/team-status-record';
import { useNow } from '../../../../texts/clocks';
import { formatUntil } from '../../../../texts/time-format';
import { useTranslator } from '../../../../texts/ui-translator';
import { PortalButton } from '../../../online/account/portal-button';
import { useTeamTranslator } from '../team-translator';
import { MemberPinDialog } from './member-pin-dialog';

/**
 * Returns a function, not a name, so that a caller can run the hook on every render and name a
 * member later, or none at all. MembersSection needs this, as its task may be null. Outer spaces
 * are cut first, so a name of spaces alone gets the fallback text, and ' Ana ' becomes 'Ana'.
 */
export function useMemberName() {
  const { t } = useTranslator();
  return ({ name }: Pick<TeamMember, 'name'>) => name.trim() || t('activity.actor.memberFallback');
}

/**
 * The kind picks the dialog: 'set' leads to MemberPinDialog and 'clear' to ConfirmDialog. Setting
 * a first PIN and changing one are both 'set'.
 */
type Task = { kind: 'set' | 'clear'; member: TeamMember };

/**
 * One task serves the whole list, so at most one of the two dialogs is open. A row reports just
 * the kind of work through onTask; the member is added here, where the row is made.
 */
export function MembersSection({ members }: { members: readonly TeamMember[] }) {
  const { t } = useTeamTranslator();
  const nameOf = useMemberName();
  // The task stays while its dialog closes.
  const [task, setTask] = useState<(Task & { isOpen: boolean }) | null>(null);
  // Flips isOpen alone and keeps kind and member, because both dialogs still read the name while
  // they close. Setting null here would unmount MemberPinDialog at once and blank the name in the
  // titles. Before the first task it leaves null as it is.
  const close = () => setTask((before) => before && { ...before, isOpen: false });
  // Both parts must hold. After a 'clear' task is closed, the kind is still 'clear', and isOpen
  // alone keeps its dialog shut.
  const isOpen = (kind: Task['kind']) => task?.kind === kind && task.isOpen;
  // ConfirmDialog is mounted from the first render, before there is a task, so its texts need a
  // string even then.
  const name = task ? nameOf(task.member) : '';

  // Passed to ConfirmDialog as onConfirm, which learns from the boolean whether the PIN was
  // cleared. A result that is not ok ends in an error toast with its detail and gives false.
  async function clear(): Promise<boolean> {
    // The task cannot be null here: the dialog opens only for a task of kind 'clear', and nothing
    // sets the state back to null afterwards.
    const result = await clearTeamMemberPin(task!.member.id);
    // This name belongs to the render that made the function, so the toast names the member the
    // request was for.
    if (result.ok) toast.success(t('settings.cleared', { name }));
    else toast.error(t('settings.clearFailed'), undefined, { description: result.detail });
    return result.ok;
  }

  return (
    <SettingAnchor id="team.members">
      <SettingsSection
        title={t('settings.members')}
        description={t('settings.membersBody')}
        action={<PortalButton page="home">{t('settings.manage')}</PortalButton>}
      >
        {members.length === 0 ? (
          <p className="px-4 py-5 text-body-sm text-muted">{t('settings.empty')}</p>
        ) : (
          <ul aria-label={t('settings.members')} className="divide-y divide-line">
            {members.map((member) => (
              <MemberRow key={member.id} member={member} onTask={(kind) => setTask({ kind, member, isOpen: true })} />
            ))}
          </ul>
        )}
      </SettingsSection>
      {task?.kind === 'set' && (
        <MemberPinDialog isOpen={isOpen('set')} member={task.member} name={name} onClose={close} />
      )}
      <ConfirmDialog
        open={isOpen('clear')}
        onOpenChange={close}
        title={t('settings.clearTitle', { name })}
        description={t('settings.clearBody', { name })}
        confirmLabel={t('settings.clearConfirm')}
        onConfirm={clear}
      />
    </SettingAnchor>
  );
}

/** A lock that is over has left the PIN as it was. */
export const pinStateAt = ({ pin, pinLockedUntil }: Pick<TeamMember, 'pin' | 'pinLockedUntil'>, now: number) =>
  pin === 'locked' && !(Date.parse(pinLockedUntil ?? '') > now) ? 'set' : pin;

/**
 * Draws one member and hands clicks up through onTask. Text, icon and buttons all follow the state
 * worked out here rather than member.pin, so they agree with each other once a lock runs out.
 */
function MemberRow({ member, onTask }: { member: TeamMember; onTask: (kind: Task['kind']) => void }) {
  const { t, lang } = useTeamTranslator();
  const name = useMemberName()(member);
  // One clock reading serves both pinStateAt and formatUntil, so the state and the time in its
  // text cannot disagree.
  const now = useNow();
  // With a lock until 10:05, the row is 'locked' at 10:04 and 'set' from 10:05 on, without new
  // data from the server. An end that does not parse gives NaN, which is greater than nothing, so
  // that lock counts as over too.
  const state = pinStateAt(member, now);
  // Destructuring a string takes its first whole character, even one made of two UTF-16 units,
  // where name[0] would cut it in half. 'ana' gives 'A'; the question mark stands in if there is
  // no character.
  const [initial = '?'] = name.toUpperCase();
  return (
    <li className="flex flex-wrap items-center gap-3 px-4 py-3">
      <span
        aria-hidden
        className="flex size-9 shrink-0 items-center justify-center rounded-full bg-accent-soft font-semibold text-accent-text"
      >
        {initial}
      </span>
      <div className="min-w-0 flex-1 basis-48">
        <p className="flex items-center gap-2">
          <span className="truncate font-medium text-body-sm">{name}</span>
          <StatusBadge>{t(`settings.role.${member.role}`)}</StatusBadge>
        </p>
        <p
          className={cn(
            'flex items-center gap-1 text-caption',
            state === 'locked' ? 'text-warning' : state === 'not_set' && 'text-muted',
          )}
        >
          {`${t('settings.pinTitle')}: `}
          {state === 'set' && <Check aria-hidden className="size-3.5 text-success" />}
          {t(`settings.pinState.${state}`, { time: formatUntil(member.pinLockedUntil, now, lang) })}
          {state === 'not_set' && <span className="sr-only">{`. ${t('settings.pinNotSetHint')}`}</span>}
        </p>
      </div>
      {/* biome-ignore lint/a11y/useSemanticElements: a fieldset is for the fields of a form */}
      <div role="group" aria-label={t('settings.memberActions', { name })} className="flex gap-2">
        <Button size="sm" onClick={() => onTask('set')}>
          {t(state === 'not_set' ? 'settings.setPin' : 'settings.changePin')}
        </Button>
        {state !== 'not_set' && (
          <Button
            size="sm"
            variant="ghost"
            aria-label={`${t('settings.clearPin')} — ${name}`}
            onClick={() => onTask('clear')}
          >
            {t('settings.clearPin')}
          </Button>
        )}
      </div>
    </li>
  );
}
