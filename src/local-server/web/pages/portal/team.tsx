// The owner's team: who is in it and what each may use. And the teams of others that one belongs to.
import { Users } from 'lucide-react';
import { useCallback, useEffect, useState } from 'react';
import { TEAM_MEMBER_ROLES } from '../../../../shared/sharing/team-contract';
import { Button } from '../../../../ui/kit/controls/button';
import { cn } from '../../../../ui/kit/controls/class-names';
import { FIELD_CLASS } from '../../../../ui/kit/controls/text-input';
import type { TeamMemberView, TeamPage } from '../../contract';
import { CopyField } from '../parts/copy-field';
import { Field, Form } from '../parts/form';
import { Column, Section } from '../parts/page';
import { RefusalNote } from '../parts/refusal-note';
import { RemovableRow } from '../parts/removable-row';
import { ask, USUAL_ORIGIN } from '../server';
import { formatTime, texts } from '../texts/texts';
import { useAction } from '../use-action';
import { MemberShares } from './member-shares';

const REFRESH_MS = 4_000;

export function Team() {
  const [page, setPage] = useState<TeamPage>();
  const { run, refused } = useAction();
  const words = texts.team;
  const load = useCallback(async () => setPage(await ask<TeamPage>('team')), []);
  useEffect(() => void run(load), [run, load]);
  useEffect(() => {
    // Somebody may use an invitation at any time, and the computers change, too.
    const timer = setInterval(() => document.hidden || load().catch(() => {}), REFRESH_MS);
    return () => clearInterval(timer);
  }, [load]);
  const change = (path: string, body: object) => ask(`team${path}`, body).then(load);

  const { own, memberOf = [] } = page ?? {};
  return (
    <Column title={texts.nav.team} intro={words.intro}>
      <RefusalNote refused={refused} />
      {page && (
        <Section title={own?.name ?? words.make}>
          <Form
            key={own?.name}
            variant={own ? 'secondary' : 'primary'}
            submitLabel={own ? words.rename : words.make}
            onSubmit={(values) => change('', values)}
          >
            <Field label={words.name} name="name" defaultValue={own?.name} maxLength={60} />
          </Form>
        </Section>
      )}
      {own && (
        <>
          <Section title={words.members}>
            {own.members.length === 0 && <p className="text-muted">{words.noMembers}</p>}
            <ul className="-my-3 divide-y divide-line empty:hidden">
              {own.members.map((member) => (
                <Member key={member.id} member={member} onChange={change} />
              ))}
            </ul>
          </Section>
          {own.members.map((member) => (
            <MemberShares key={member.id} member={member} computers={page!.computers} onChange={change} />
          ))}
          <Invitations invitations={own.invitations} onChange={change} onInvited={load} />
        </>
      )}
      {memberOf.length > 0 && (
        <Section title={words.memberOf}>
          <ul className="-my-3 divide-y divide-line">
            {memberOf.map(({ teamId, name, ownerName, role, status }) => (
              <li key={teamId} className="flex items-center gap-3 py-3">
                <Users aria-hidden className="size-4 shrink-0 text-muted" />
                <div className="min-w-0 flex-1">
                  <p className="truncate font-medium">{name}</p>
                  <p className="text-caption text-muted">
                    {[words.owner(ownerName), words.roles[role], words.statuses[status]].join(' · ')}
                  </p>
                </div>
                <Button asChild size="sm">
                  <a href={`/?team=${teamId}`} aria-label={`${words.open}: ${name}`}>
                    {words.open}
                  </a>
                </Button>
              </li>
            ))}
          </ul>
        </Section>
      )}
    </Column>
  );
}

export type Change = (path: string, body: object) => Promise<unknown>;

function Member({ member, onChange }: { member: TeamMemberView; onChange: Change }) {
  const { id, name, email, role, status } = member;
  const words = texts.team;
  return (
    <RemovableRow
      name={name}
      label={words.remove}
      confirmLabel={words.reallyRemove}
      onRemove={() => onChange(`/members/${id}/remove`, {})}
    >
      <span>{[email, status !== 'active' && words.statuses[status]].filter(Boolean).join(' · ')}</span>
      <RoleChoice
        label={`${words.role}: ${name}`}
        role={role}
        onChoose={(next) => onChange(`/members/${id}/role`, next)}
      />
    </RemovableRow>
  );
}

type RoleChoiceProps = { label: string; role: string; onChoose: (choice: { role: string }) => unknown };

const RoleChoice = ({ label, role, onChoose }: RoleChoiceProps) => (
  <select
    aria-label={label}
    value={role}
    onChange={({ target }) => void onChoose({ role: target.value })}
    className={cn(FIELD_CLASS, 'h-7 px-1.5 text-caption')}
  >
    {TEAM_MEMBER_ROLES.map((one) => (
      <option key={one} value={one}>
        {texts.team.roles[one]}
      </option>
    ))}
  </select>
);

type InvitationsProps = {
  invitations: NonNullable<TeamPage['own']>['invitations'];
  onChange: Change;
  onInvited: () => Promise<void>;
};

function Invitations({ invitations, onChange, onInvited }: InvitationsProps) {
  const [role, setRole] = useState<string>('agent');
  const [link, setLink] = useState<string | null>(null);
  const words = texts.team;

  async function invite({ guest }: Record<string, string>) {
    const { secret } = await ask<{ secret: string }>('team/invitations', { role, guest });
    setLink(`${USUAL_ORIGIN}/tim/undangan?code=${secret}`);
    await onInvited();
  }

  return (
    <Section title={words.invite} body={words.inviteBody}>
      <Form
        key={link}
        submitLabel={words.makeLink}
        onSubmit={invite}
        aside={<RoleChoice label={words.role} role={role} onChoose={(choice) => setRole(choice.role)} />}
      >
        <Field label={words.guest} name="guest" maxLength={60} />
      </Form>
      {link && invitations.length > 0 && <CopyField label={words.link} value={link} hint={words.linkHint} />}
      <ul className="-my-3 divide-y divide-line empty:hidden">
        {invitations.map((invitation) => (
          <RemovableRow
            key={invitation.id}
            name={invitation.guest || words.invitation}
            label={words.withdraw}
            confirmLabel={words.reallyWithdraw}
            onRemove={() => onChange(`/invitations/${invitation.id}/withdraw`, {})}
          >
            {words.waiting(words.roles[invitation.role], formatTime(invitation.expiresAt))}
          </RemovableRow>
        ))}
      </ul>
    </Section>
  );
}
