// A refusal in words: ours for its code, and below them the desktop's own.
import { Callout } from '../../../../ui/kit/controls/callout';
import type { Refused } from '../server';
import { texts, wordsFor } from '../texts/texts';

export function RefusalNote({ refused }: { refused: Refused | null }) {
  if (!refused) return null;
  const words = wordsFor(texts.refusals, refused.code) ?? texts.refusals.internal;
  return (
    <Callout
      live
      tone={refused.maybeSent ? 'warning' : 'danger'}
      title={refused.maybeSent ? texts.dashboard.maybeSent : words}
    >
      {refused.detail || (refused.maybeSent && words)}
    </Callout>
  );
}
