// What floats over the picture. Details and addresses come from web pages: they are text, and open only on a click.
import { useEffect, useState } from 'react';
import { LIVE_VIEW_V2 } from '../../../../shared/sharing/live-view-limits';
import { Button } from '../../../../ui/kit/controls/button';
import { Callout, type CalloutProps } from '../../../../ui/kit/controls/callout';
import { texts, wordsFor } from '../texts/texts';
import type { Notice } from './session/viewer-state';
import type { SessionProps } from './viewer';

const Card = (props: CalloutProps) => (
  <div className="wrap-anywhere pointer-events-auto rounded-lg bg-surface shadow-low">
    <Callout live {...props} />
  </div>
);

export function Messages({ session, state }: SessionProps) {
  const words = texts.liveView;
  return (
    <div className="pointer-events-none absolute top-3 right-5 flex w-80 max-w-[90%] flex-col gap-2">
      {state.idleSeconds !== null && (
        <Card
          tone="warning"
          title={words.idle(state.idleSeconds)}
          action={
            <Button size="sm" variant="primary" onClick={() => session.use({ t: 'alive' })}>
              {words.stay}
            </Button>
          }
        />
      )}
      <UnclaimedText session={session} state={state} />
      {state.addresses.map(({ id, url }) => (
        <Card
          key={id}
          title={words.address}
          action={
            <>
              <Button size="sm" variant="primary" asChild onClick={() => session.closeAddress(id)}>
                <a href={url} target="_blank" rel="noreferrer">
                  {words.openHere}
                </a>
              </Button>
              <Button size="sm" onClick={() => session.closeAddress(id)}>
                {words.dismiss}
              </Button>
            </>
          }
        >
          {/* Apart, because the beginning of an address can be made to look like any site. */}
          <p className="font-medium text-foreground">{URL.parse(url)?.host}</p>
          <p className="line-clamp-2 text-caption">{url}</p>
        </Card>
      ))}
      {state.notices.map((notice) => (
        <PassingNotice key={`${notice.kind} ${notice.atMs}`} notice={notice} />
      ))}
    </div>
  );
}

export function UnclaimedText({ session, state: { unclaimedText } }: SessionProps) {
  if (unclaimedText === null) return null;
  const action = (
    <Button size="sm" variant="primary" onClick={() => session.takeCopy(unclaimedText)}>
      {texts.common.copy}
    </Button>
  );
  return <Card title={texts.liveView.unclaimed} action={action} />;
}

function PassingNotice({ notice: { kind, detail, count } }: { notice: Notice }) {
  const [isOver, setIsOver] = useState(false);
  useEffect(() => {
    const timer = setTimeout(() => setIsOver(true), LIVE_VIEW_V2.toastShowMs);
    return () => clearTimeout(timer);
  }, []);
  const words = wordsFor(texts.liveView.notices, kind) ?? wordsFor(texts.liveView.pauses, kind);
  return isOver ? null : <Card title={count > 1 ? `${words} (${count}×)` : words}>{detail}</Card>;
}
