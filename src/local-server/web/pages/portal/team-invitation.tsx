// Somebody was given a link into a team.
import { useEffect, useState } from 'react';
import { Button } from '../../../../ui/kit/controls/button';
import type { InvitationView } from '../../contract';
import { Column, Section } from '../parts/page';
import { RefusalNote } from '../parts/refusal-note';
import { ask } from '../server';
import { texts } from '../texts/texts';
import { useAction } from '../use-action';

export function TeamInvitation() {
  const [invitation, setInvitation] = useState<InvitationView | null>(null);
  const { run, isBusy, refused } = useAction();
  const [secret] = useState(() => new URLSearchParams(location.search).get('code') ?? '');
  const words = texts.team;
  useEffect(() => void run(async () => setInvitation(await ask('team/invitation', { secret }))), [run, secret]);

  const join = async () => {
    const { teamId } = await ask<{ teamId: string }>('team/join', { secret });
    location.assign(`/?team=${teamId}`);
  };
  return (
    <Column title={texts.nav.team}>
      <RefusalNote refused={refused} />
      {invitation && (
        <Section
          title={words.join(invitation.name)}
          body={words.joinBody(invitation.ownerName, words.roles[invitation.role])}
        >
          <Button variant="primary" className="self-start" aria-disabled={isBusy} onClick={() => isBusy || run(join)}>
            {words.joinButton}
          </Button>
        </Section>
      )}
    </Column>
  );
}
