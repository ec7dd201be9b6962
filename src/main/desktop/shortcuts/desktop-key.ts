// One key combination that works in all programs. The desktop may answer late, so each change waits for the one before it.
import type { GlobalShortcuts } from '../../../host/api';
import { attempt, attemptAsync } from '../../../shared/base/attempt';
import type { Logger } from '../../base/logging/log';
import { checkAccelerator } from './check-accelerator';

/** Conflict: another program has it. */
type DesktopKeyProblem = 'invalid' | 'conflict';
export type DesktopKeyDeps = {
  shortcuts: GlobalShortcuts;
  onPressed: () => void;
  /** What has come of the latest choice. Null: it works. */
  onAnswer: (problem: DesktopKeyProblem | null, accelerator: string) => void;
  log: Pick<Logger, 'info' | 'warn' | 'error'>;
};

export function createDesktopKey({ shortcuts, onPressed, onAnswer, log }: DesktopKeyDeps) {
  let chosen: string | null = null;
  let choices = 0;
  let problem: DesktopKeyProblem | null = null;
  let held: string | null = null;
  let lastChange: Promise<unknown> = Promise.resolve();

  const press = () => attempt(onPressed, (err) => log.error('aksi pintasan global gagal', { err }));

  function release() {
    if (held === null) return;
    const accelerator = held;
    held = null;
    attempt(
      () => shortcuts.unregister(accelerator),
      (err) => log.warn('pintasan global gagal dilepas', { err }),
    );
  }

  async function register(accelerator: string): Promise<DesktopKeyProblem | null> {
    const verdict = checkAccelerator(accelerator);
    if (verdict !== 'ok') {
      log.warn('pintasan global tidak valid', { accelerator, problem: verdict });
      return 'invalid';
    }
    try {
      if (await shortcuts.register(accelerator, press)) {
        held = accelerator;
        log.info('pintasan global terdaftar', { accelerator });
        return null;
      }
      log.warn('pintasan global sudah dipakai aplikasi lain', { accelerator });
      return 'conflict';
    } catch (err) {
      log.warn('pintasan global ditolak sistem', { accelerator, err });
      return 'invalid';
    }
  }

  return Object.freeze({
    /** Null for none. A combination that did not work is tried again only after another choice. */
    choose(accelerator: string | null) {
      if (accelerator === chosen) return;
      chosen = accelerator;
      problem = null;
      const choice = ++choices;
      const change = async () => {
        if (choice !== choices) return;
        release();
        if (accelerator === null) return;
        const answer = await register(accelerator);
        if (choice !== choices) return;
        problem = answer;
        onAnswer(answer, accelerator);
      };
      lastChange = lastChange.then(() =>
        attemptAsync(change, (err) => log.error('jawaban pintasan global gagal', { err })),
      );
    },
    /** Neither held nor with a problem: the desktop has yet to answer. */
    isHeld: () => held !== null && held === chosen,
    problem: () => problem,
  });
}
