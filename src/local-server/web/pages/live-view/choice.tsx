// The services that can be watched, why others cannot, and the sessions that are over.
import { useEffect, useState } from 'react';
import { Button } from '../../../../ui/kit/controls/button';
import { Callout } from '../../../../ui/kit/controls/callout';
import type { LiveViewOverview, PastSession, WatchableComputer, Wish } from '../../contract';
import { ServerLost } from '../parts/connection';
import { Column, Section } from '../parts/page';
import { NoComputer } from '../portal/devices';
import { ask, Refused } from '../server';
import { formatTime, texts } from '../texts/texts';

type OnChoose = (wish: Wish, title: string) => void;

const REFRESH_MS = 1_500;

export function Choice({ onChoose }: { onChoose: OnChoose }) {
  const [overview, setOverview] = useState<LiveViewOverview>();
  const [isLost, setIsLost] = useState(false);
  const words = texts.liveView;

  useEffect(() => {
    async function refresh() {
      try {
        setOverview(await ask<LiveViewOverview>('live-view'));
        setIsLost(false);
      } catch (error) {
        if (error instanceof Refused && error.code === 'not_signed_in') location.reload();
        setIsLost(true);
      }
    }
    void refresh();
    const timer = setInterval(() => document.hidden || refresh(), REFRESH_MS);
    return () => clearInterval(timer);
  }, []);

  return (
    <Column title={texts.nav.liveView} intro={words.intro}>
      {isLost && <ServerLost />}
      {overview?.computers.length === 0 && <NoComputer />}
      {overview?.computers.map((computer) => (
        <Computer key={computer.deviceId} computer={computer} onChoose={onChoose} />
      ))}
      {overview?.past[0] && <PastSessions past={overview.past} />}
    </Column>
  );
}

function Computer({ computer, onChoose }: { computer: WatchableComputer; onChoose: OnChoose }) {
  const { deviceId, obstacle, lockedUntil, services, viewer } = computer;
  const words = texts.liveView;
  return (
    <Section title={computer.name}>
      {services.length === 0 && (
        <Callout tone="neutral" title={obstacle ? words.ends[obstacle] : words.noServices}>
          {lockedUntil && words.lockedUntil(formatTime(lockedUntil))}
        </Callout>
      )}
      {viewer && <p className="text-muted">{words.worksThere(viewer)}</p>}
      <ul className="flex flex-col gap-2 empty:hidden">
        {services.map(({ account, name, mode: most }) => (
          <li key={account} className="flex items-center gap-2">
            <span className="min-w-0 flex-1 truncate font-medium">{name}</span>
            {(most === 'control' ? (['view', 'control'] as const) : (['view'] as const)).map((mode) => (
              <Button
                key={mode}
                size="sm"
                variant={mode === most ? 'primary' : 'secondary'}
                aria-label={`${words.start[mode]}: ${name}`}
                onClick={() => onChoose({ deviceId, account, mode }, name)}
              >
                {words.start[mode]}
              </Button>
            ))}
          </li>
        ))}
      </ul>
    </Section>
  );
}

const PastSessions = ({ past }: { past: PastSession[] }) => (
  <Section title={texts.liveView.past}>
    <ul className="flex flex-col gap-2.5">
      {past.map(({ sid, service, computer, mode, browser, os, startedAt, reason }) => (
        <li key={sid}>
          <p className="truncate font-medium">{`${service} · ${computer}`}</p>
          <p className="text-caption text-muted">
            {[formatTime(startedAt), texts.liveView.start[mode], browser, os, texts.liveView.ends[reason]]
              .filter(Boolean)
              .join(' · ')}
          </p>
        </li>
      ))}
    </ul>
  </Section>
);
