// What the updater does to the rest of the application around an installation, which replaces the program's files and
// may still fail.

import { attemptAsync } from '../../../shared/base/attempt';
import type { Logger } from '../../base/logging/log';
import { withTimeLimit } from '../../base/timing/time-limit';
import type { Timers } from '../../base/timing/timers';
import type { FeatureLife } from '../features/feature';
import type { SecondInstanceRouter } from '../startup/second-instance-router';
import type { QuitGate } from './quit-gate';
import type { Restart } from './restart';
import type { Saving } from './saving';

const EACH_LIMIT_MS = 1_500;

export type UpdateInstallDeps = {
  gate: Pick<QuitGate, 'markQuitting' | 'unmarkQuitting' | 'isShuttingDown' | 'mayQuit' | 'quitThrough'>;
  features: () => Readonly<
    Record<string, Pick<FeatureLife, 'pauseForUpdate' | 'resumeAfterUpdate' | 'stop' | 'carriesViews'>>
  >;
  saving: Pick<Saving, 'prepareForInstall' | 'resume'>;
  secondInstanceRouter: Pick<SecondInstanceRouter, 'quitWithdrawn'>;
  restart: Pick<Restart, 'schedule'>;
  timers: Timers;
  log: Logger;
};
export type UpdateInstall = ReturnType<typeof createUpdateInstall>;

export function createUpdateInstall({
  gate,
  features,
  saving,
  secondInstanceRouter,
  restart,
  timers,
  log,
}: UpdateInstallDeps) {
  const attemptEach = (what: string, step: (feature: FeatureLife) => void | Promise<void> | undefined) =>
    Promise.all(
      Object.entries(features()).map(async ([name, feature]) => {
        const work = attemptAsync(
          () => step(feature),
          (err) => log.warn(what, { module: name, err }),
        );
        await withTimeLimit(timers, EACH_LIMIT_MS, work, () => {});
      }),
    );

  return Object.freeze({
    /** A user who starts the installation is asked about unfinished work, as with any other quit. */
    confirmInstall: () => gate.mayQuit('quit'),
    /** From now on a closed window really closes. */
    beforeQuitForUpdate: gate.markQuitting,
    /** Everything is on disk, and no helper program keeps a file open that the installer replaces. */
    async prepareForInstall(): Promise<void> {
      const pausing = attemptEach('modul gagal berhenti sebelum pemasangan', (feature) => feature.pauseForUpdate?.());
      await saving.prepareForInstall();
      await attemptEach('modul gagal berhenti sebelum pemasangan', (feature) =>
        feature.carriesViews ? feature.stop?.() : undefined,
      );
      await pausing;
    },
    /** It failed, and the application runs on. Services with a network profile stay closed until the next start. */
    onInstallAborted(): void {
      if (gate.isShuttingDown()) return; // the user has quit meanwhile
      gate.unmarkQuitting();
      saving.resume();
      log.info('keluar untuk pemasangan pembaruan dibatalkan; aplikasi tetap berjalan');
      secondInstanceRouter.quitWithdrawn();
      void attemptEach('modul gagal hidup lagi sesudah pemasangan batal', (feature) => feature.resumeAfterUpdate?.());
    },
    restartAfterFailedInstall: () => gate.quitThrough({ prepare: restart.schedule }),
  });
}
