// The small signs by which every screen shows a profile.
import type { ReactNode } from 'react';
import type { NetworkProfile, NetworkProfileStatus } from '../../../../shared/privacy/network-profile';
import type { SelectOption } from '../../../kit/controls/select-field';
import { ProfileTypeIcon } from '../../../kit/icons/profile-type-icon';
import { StatusDot } from '../../../kit/settings-widgets/status-dot';
import { proxyTypeLabel } from '../../../logic/formatters/network';
import { useTranslator } from '../../../texts/ui-translator';

/**
 * ProfileState looks up its tone here with the resolved state, so each state that a status can
 * hold needs an entry.
 */
const PROFILE_STATE_TONES = { idle: 'muted', starting: 'warning', ready: 'success', error: 'danger' } as const;

/**
 * The size rule reaches only an svg that is a direct child, so an icon wrapped in another element
 * keeps its own size.
 */
export const IconTile = ({ children }: { children: ReactNode }) => (
  <span className="flex size-9 shrink-0 items-center justify-center rounded-lg bg-accent-soft text-accent-text [&>svg]:size-4.5">
    {children}
  </span>
);

/** While nothing uses the profile, only its last test tells how it is. */
const resolveState = ({ state, lastTest }: NetworkProfileStatus) =>
  state === 'idle' && lastTest?.ok === false ? 'error' : state;

/**
 * Without a status the profile counts as idle and gets the muted dot. An idle profile whose last
 * test failed shows as error, while a ready one stays ready whatever that test said.
 */
export function ProfileState({ status }: { status: NetworkProfileStatus | undefined }) {
  const { t } = useTranslator();
  const state = status ? resolveState(status) : 'idle';
  return (
    <span className="flex items-center gap-1.5">
      <StatusDot tone={PROFILE_STATE_TONES[state]} pulse={state === 'starting'} />
      {t(`network.state.${state}`)}
    </span>
  );
}

/**
 * The id is the value, so a select hands back what a service stores as its networkProfileId.
 */
export const profileOption = ({ id, name, type }: NetworkProfile): SelectOption => ({
  value: id,
  label: name,
  hint: proxyTypeLabel(type),
  icon: <ProfileTypeIcon type={type} />,
});
