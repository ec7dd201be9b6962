// Starts a connection test, and turns while it runs.
import { Activity } from 'lucide-react';
import { useState } from 'react';
import { Button } from '../../../kit/controls/button';
import { Spinner } from '../../../kit/controls/spinner';
import { useTranslator } from '../../../texts/ui-translator';
import type { TestOutcome } from './network-actions';

/**
 * One value holds all three cases, so a running test and an old outcome can't show together.
 */
export function useConnectionTest() {
  const [state, setState] = useState<TestOutcome | 'running' | null>(null);
  return {
    isRunning: state === 'running',
    outcome: state === 'running' ? null : state,
    // Setting 'running' first also drops the outcome of the test before.
    async run(test: () => Promise<TestOutcome>) {
      setState('running');
      setState(await test());
    },
    // Looks at the newest state and leaves a running test alone, so its button stays disabled
    // until the outcome is in.
    clear: () => setState((now) => (now === 'running' ? now : null)),
  };
}

/**
 * Disabled during the run, which keeps a second click from starting another test.
 */
export function TestButton({ label, isRunning, onClick }: { label: string; isRunning: boolean; onClick: () => void }) {
  const { t } = useTranslator();
  return (
    <Button size="sm" disabled={isRunning} aria-busy={isRunning} onClick={onClick}>
      {isRunning ? <Spinner /> : <Activity aria-hidden />}
      {isRunning ? t('network.test.running') : label}
    </Button>
  );
}
