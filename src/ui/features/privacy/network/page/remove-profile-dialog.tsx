// Asks before a profile is deleted, and where its services go then.
import { useState } from 'react';
import type { NetworkProfile } from '../../../../../shared/privacy/network-profile';
import { RadioCards } from '../../../../kit/controls/radio-cards';
import { SelectField } from '../../../../kit/controls/select-field';
import { ConfirmDialog } from '../../../../kit/dialogs/confirm-dialog';
import { ServiceIconTile } from '../../../../kit/icons/service-icon-tile';
import { attempt } from '../../../../logic/actions/attempt';
import { toast } from '../../../../logic/toasts/toast-queue';
import { useAppStore } from '../../../../state/store/app-store';
import { useTranslator } from '../../../../texts/ui-translator';
import { FormField } from '../editor/form-field';
import { profileOption } from '../profile-marks';
import { useOpening } from '../use-opening';
import { useProfileUsers } from './profile-users';

/**
 * Confirms the removal of a profile and, if services or the default depend on it, asks where they
 * should go. `useOpening` supplies the profile to show and a key; a new key mounts a new
 * `Question`, whose choices then start afresh. Whether the dialog is open follows `profile`
 * itself. The answer goes to the core in one call, so removing and reassigning are not separate
 * steps here.
 */
export function RemoveProfileDialog({ profile, onClose }: { profile: NetworkProfile | null; onClose: () => void }) {
  const { shown, key } = useOpening(profile);
  return shown && <Question key={key} profile={shown} isOpen={profile !== null} onClose={onClose} />;
}

/**
 * Its two choices are set up once on mount from the profiles of that moment. The list can change
 * while the dialog is open, so what depends on it is worked out again on each render.
 */
function Question({ profile, isOpen, onClose }: { profile: NetworkProfile; isOpen: boolean; onClose: () => void }) {
  const { t, tp } = useTranslator();
  const others = useAppStore((state) => state.networkProfiles).filter(({ id }) => id !== profile.id);
  const defaultId = useAppStore(({ settings }) => settings.network.defaultProfileId);
  const isSynced = useAppStore(({ sync }) => sync?.enabled === true);
  const { users, isDefault } = useProfileUsers(profile.id);
  // Undefined when there is no default, when the default is the profile being removed, or when it
  // no longer exists.
  const otherDefault = others.find(({ id }) => id === defaultId);
  // Prefers the default, then the first other profile, then null. When A is removed from A, B and
  // C, a default of C preselects C, while a default of A preselects B.
  const [targetId, setTargetId] = useState((otherDefault ?? others[0])?.id ?? null);
  // With no other profile nothing is preselected, so going direct has to be chosen by hand before
  // the removal can be confirmed.
  const [mode, setMode] = useState<'move' | 'direct' | null>(targetId === null ? null : 'move');
  // A profile that is neither the default nor in use gets a plain confirmation without choices.
  const needsChoice = isDefault || users.length > 0;
  // Looks the target up in the current list, because it may have gone since it was selected.
  const hasChosen = mode === 'direct' || (mode === 'move' && others.some(({ id }) => id === targetId));

  async function remove() {
    // Without a choice to make, `reassignTo` is left out altogether. With one, null stands for the
    // second option, where the services get no replacement.
    const isRemoved = needsChoice
      ? await attempt('network.remove.failed', 'network:remove', profile.id, {
          reassignTo: mode === 'move' ? targetId : null,
        })
      : await attempt('network.remove.failed', 'network:remove', profile.id);
    if (isRemoved) toast.success(t('network.remove.done'));
    return isRemoved;
  }

  // The default takes precedence over the number of users, and the sentence is used only when a
  // choice is needed.
  const reason = isDefault ? t('network.remove.bodyDefault') : tp('network.remove.bodyUsed', users.length);
  // A service without a profile of its own follows the default; it is direct only when there is none.
  const withoutProfile = otherDefault
    ? {
        title: t('serviceSettings.networkDefault', { name: otherDefault.name }),
        description: t('network.remove.moveBody'),
      }
    : { title: t('network.remove.direct'), description: t('network.remove.directBody'), tone: 'danger' as const };

  // Parts of the description that do not apply are `false` and are filtered out before joining, so
  // they leave neither a word nor a double space.
  return (
    <ConfirmDialog
      open={isOpen}
      onOpenChange={onClose}
      size={needsChoice ? 'md' : 'sm'}
      title={t('network.remove.title', { name: profile.name })}
      description={[needsChoice && reason, t('network.remove.body'), isSynced && t('network.remove.sync')]
        .filter(Boolean)
        .join(' ')}
      confirmLabel={t('network.remove.confirm')}
      confirmDisabled={needsChoice && !hasChosen}
      onConfirm={remove}
    >
      {needsChoice && (
        <div className="flex flex-col gap-4">
          {users.length > 0 && (
            <div>
              <p className="mb-1.5 font-medium text-body-sm">{t('network.remove.affected')}</p>
              <ul className="flex flex-wrap gap-1.5">
                {users.map(({ id, type, name, iconDataUrl }) => (
                  <li key={id} className="flex items-center gap-1.5 rounded-md bg-hover py-1 pr-2 pl-1 text-caption">
                    <ServiceIconTile type={type} name={name} icon={iconDataUrl} size={18} />
                    {name}
                  </li>
                ))}
              </ul>
            </div>
          )}
          <RadioCards<'move' | 'direct'>
            columns={1}
            ariaLabel={t('network.remove.choose')}
            value={mode}
            onChange={setMode}
            options={[
              {
                value: 'move',
                title: t('network.remove.move'),
                description: t(others.length > 0 ? 'network.remove.moveBody' : 'network.remove.noOther'),
                disabled: others.length === 0,
              },
              { value: 'direct', ...withoutProfile },
            ]}
          />
          {mode === 'move' && (
            <FormField label={t('network.remove.target')}>
              {({ id }) => (
                <SelectField id={id} value={targetId} options={others.map(profileOption)} onChange={setTargetId} />
              )}
            </FormField>
          )}
        </div>
      )}
    </ConfirmDialog>
  );
}
