// The commands for the application as a whole, and what the last one answered.
import { Download, Info, Lock, Moon, Pause, Play } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import { Button } from '../../../../ui/kit/controls/button';
import { Callout } from '../../../../ui/kit/controls/callout';
import { KeyValueList } from '../../../../ui/kit/settings-widgets/key-value-list';
import { RefusalNote } from '../parts/refusal-note';
import { texts, wordsFor } from '../texts/texts';
import { useAction } from '../use-action';
import { command } from './command';

type UpdateWay = 'ask' | 'when_idle';
/** Whoever was asked is not overruled, so the way may be another than was wished. */
type UpdateAnswer = { state: string; install: UpdateWay | null };
type AppStatus = { version: string; uptime_s: number; locked: boolean; ai_paused: boolean };

export function ComputerActions({ deviceId, isPaused }: { deviceId: string; isPaused: boolean }) {
  const { run, isBusy, isDone, refused } = useAction();
  const [answer, setAnswer] = useState<ReactNode>(null);
  const words = texts.actions;
  const target = { deviceId };

  const status = async () => <Status {...(await command<AppStatus>(target, 'app.status'))} />;
  const lock = () => command(target, 'app.lock').then(() => words.locked);
  async function togglePause() {
    const { ai_paused } = await command<{ ai_paused: boolean }>(target, 'ai.set_paused', { paused: !isPaused });
    return ai_paused ? words.paused : words.resumed;
  }
  async function update(wish: UpdateWay) {
    const { state, install } = await command<UpdateAnswer>(target, 'app.update', { install: wish });
    const isComing = state === 'downloading' || state === 'ready';
    const news = wordsFor(texts.updates, state) ?? texts.updates.error;
    return isComing && install ? `${news} ${texts.updateWays[install]}` : news;
  }

  const action = (icon: ReactNode, label: string, work: () => Promise<ReactNode>) => (
    <Button size="sm" aria-disabled={isBusy} onClick={() => isBusy || run(async () => setAnswer(await work()))}>
      {icon}
      {label}
    </Button>
  );
  return (
    <>
      <div className="ml-auto flex flex-wrap gap-2">
        {action(<Info />, words.status, status)}
        {action(isPaused ? <Play /> : <Pause />, isPaused ? words.resume : words.pause, togglePause)}
        {action(<Lock />, words.lock, lock)}
        {action(<Download />, words.update, () => update('ask'))}
        {action(<Moon />, words.updateWhenIdle, () => update('when_idle'))}
      </div>
      <div className="w-full empty:hidden">
        <RefusalNote refused={refused} />
        {isDone && (
          <Callout live tone="neutral">
            {answer}
          </Callout>
        )}
      </div>
    </>
  );
}

function Status({ version, uptime_s, locked, ai_paused }: AppStatus) {
  const { actions, common } = texts;
  const items = [
    { label: actions.version, value: String(version) },
    { label: actions.uptime, value: actions.minutes(Math.round(uptime_s / 60)) },
    { label: actions.isLocked, value: locked ? common.yes : common.no },
    { label: actions.isPaused, value: ai_paused ? common.yes : common.no },
  ];
  return <KeyValueList columns={4} items={items} />;
}
