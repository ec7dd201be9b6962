// What one member may do with each of the owner's services.
import { Fragment, useState } from 'react';
import { LIVE_VIEW_PERMISSIONS } from '../../../../shared/services/service';
import { cn } from '../../../../ui/kit/controls/class-names';
import { FIELD_CLASS } from '../../../../ui/kit/controls/text-input';
import type { ChannelAccess, Share, TeamMemberView, TeamPage } from '../../contract';
import { Section } from '../parts/page';
import { RefusalNote } from '../parts/refusal-note';
import { texts } from '../texts/texts';
import { useAction } from '../use-action';
import type { Change } from './team';

type Channel = { account: string; name: string };
type MemberSharesProps = { member: TeamMemberView; computers: TeamPage['computers']; onChange: Change };

const NOTHING: Rights = { read: false, send: false, liveView: 'off' };
const NOTE = 'font-normal text-caption text-warning';

/** A computer that is away does not name its services, but what was shared of it can still be taken back. */
const channelsOf = ({ deviceId, services }: TeamPage['computers'][number], shares: readonly Share[]): Channel[] =>
  services.length > 0 ? services : shares.filter((share) => share.deviceId === deviceId);

export function MemberShares({ member, computers, onChange }: MemberSharesProps) {
  const { run, isBusy, refused } = useAction();
  const words = texts.team;
  const withChannels = computers
    .map((computer) => ({
      ...computer,
      channels: channelsOf(computer, member.shares),
      seen: member.sees.find(({ id }) => id === computer.deviceId),
    }))
    .filter(({ channels }) => channels.length > 0);

  return (
    <Section title={words.shares(member.name)}>
      <RefusalNote refused={refused} />
      {withChannels.length === 0 && <p className="text-muted">{words.noServices}</p>}
      {withChannels.length > 0 && (
        <table className="w-full border-separate border-spacing-y-1.5 text-left" aria-busy={isBusy}>
          <thead className="text-caption text-muted">
            <tr>
              {[words.service, words.read, words.send, words.liveView].map((heading) => (
                <th key={heading} scope="col" className="font-medium">
                  {heading}
                </th>
              ))}
            </tr>
          </thead>
          <tbody>
            {withChannels.map(({ deviceId, name, channels, seen }) => (
              <Fragment key={deviceId}>
                {withChannels.length > 1 && (
                  <tr>
                    <th colSpan={4} scope="rowgroup" className="pt-2 text-caption text-muted">
                      {name}
                    </th>
                  </tr>
                )}
                {seen?.services_hidden_reason && (
                  <tr>
                    <td colSpan={4} className={NOTE}>
                      {{ ...words.hidden, ...words.notAllowed }[seen.services_hidden_reason]}
                    </td>
                  </tr>
                )}
                {channels.map(({ account, name: channel }) => (
                  <ShareRow
                    key={account}
                    name={channel}
                    given={member.shares.find((share) => share.deviceId === deviceId && share.account === account)}
                    blocked={seen?.services.find((service) => service.account === account)?.team_access?.blocked}
                    onChange={(rights) =>
                      run(() => onChange(`/members/${member.id}/share`, { deviceId, account, ...rights }))
                    }
                  />
                ))}
              </Fragment>
            ))}
          </tbody>
        </table>
      )}
    </Section>
  );
}

type Rights = Pick<Share, 'read' | 'send' | 'liveView'>;
type ShareRowProps = {
  name: string;
  given?: Rights;
  blocked?: ChannelAccess['blocked'];
  onChange: (rights: Rights) => Promise<unknown>;
};

function noteOn({ read, liveView }: Rights, blocked: ShareRowProps['blocked']): string | null {
  const { notAllowed, liveViewOnly } = texts.team;
  const messages = (['read', 'send'] as const).find((right) => blocked?.[right] === 'pc_local');
  if (messages) return notAllowed[messages];
  if (blocked?.live_view === 'pc_live_view' || blocked?.live_view === 'pc_local') return notAllowed[blocked.live_view];
  return liveView !== 'off' && !read ? liveViewOnly : null;
}

function ShareRow({ name, given = NOTHING, blocked, onChange }: ShareRowProps) {
  /** What was chosen shows at once, and until the server has answered. */
  const [wish, setWish] = useState<Rights | null>(null);
  const words = texts.team;
  const { read, send, liveView } = wish ?? given;
  const rights = { read, send, liveView };
  const note = noteOn(rights, wish ? undefined : blocked);

  async function change(patch: Partial<Rights>) {
    const next = { ...rights, ...patch };
    // Nobody can answer a chat that they may not read.
    if (patch.send) next.read = true;
    if (!next.read) next.send = false;
    setWish(next);
    await onChange(next);
    setWish((newest) => (newest === next ? null : newest));
  }

  return (
    <tr>
      <th scope="row" className="max-w-0 pr-3 font-medium">
        <span className="block truncate">{name}</span>
        {note && <span className={cn(NOTE, 'block')}>{note}</span>}
      </th>
      {(['read', 'send'] as const).map((right) => (
        <td key={right} className="w-20">
          <input
            type="checkbox"
            aria-label={`${words[right]}: ${name}`}
            checked={rights[right]}
            onChange={({ target }) => void change({ [right]: target.checked })}
            className="size-4 accent-(--accent-fill)"
          />
        </td>
      ))}
      <td className="w-36">
        <select
          aria-label={`${words.liveView}: ${name}`}
          value={liveView}
          onChange={({ target }) => void change({ liveView: target.value as Rights['liveView'] })}
          className={cn(FIELD_CLASS, 'h-8 w-full px-2')}
        >
          {LIVE_VIEW_PERMISSIONS.map((mode) => (
            <option key={mode} value={mode}>
              {words.liveViewModes[mode]}
            </option>
          ))}
        </select>
      </td>
    </tr>
  );
}
