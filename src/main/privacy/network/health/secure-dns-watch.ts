// While a profile exists, names are looked up over HTTPS: only so while the resolver answers, else so where possible.
import { attempt } from '../../../../shared/base/attempt';
import type { Logger } from '../../../base/logging/log';
import { createTimerSlot } from '../../../base/timing/timer-slot';
import type { Timers } from '../../../base/timing/timers';
import type { NetworkPlatform } from '../platform/platform-contract';

const DOH_STRICT_RECHECK_MS = 60_000;
const DOH_RELAXED_RECHECK_MS = 300_000;

export type SecureDnsWatchDeps = {
  platform: Pick<NetworkPlatform, 'setSecureDns' | 'setSecureDnsStrict' | 'checkSecureDns'>;
  timers: Timers;
  log: Logger;
};

export function createSecureDnsWatch({ platform, timers, log }: SecureDnsWatchDeps) {
  const recheck = createTimerSlot(timers);
  let isOn = false;
  let isStrict = false;
  let isChecking = false;
  let isStopped = false;

  async function runDohCheck() {
    if (!isOn || isStopped || isChecking) return;
    isChecking = true;
    const answers = await platform.checkSecureDns();
    isChecking = false;
    if (!isOn || isStopped) return;
    if (answers !== isStrict) {
      isStrict = answers;
      attempt(
        () => platform.setSecureDnsStrict(answers),
        (err) => log.warn('mode DNS terenkripsi gagal diatur', { err }),
      );
      if (answers) log.info('DNS terenkripsi ketat aktif (server DoH terjangkau)');
      else log.warn('server DoH tidak terjangkau; DNS terenkripsi kembali ke mode otomatis');
    }
    recheck.set(answers ? DOH_STRICT_RECHECK_MS : DOH_RELAXED_RECHECK_MS, runDohCheck);
  }

  return Object.freeze({
    syncSecureDns(wanted: boolean) {
      if (wanted === isOn) return;
      isOn = wanted;
      isStrict = false;
      attempt(
        () => platform.setSecureDns(wanted),
        (err) => log.warn('DNS terenkripsi gagal diatur', { err }),
      );
      recheck.cancel();
      void runDohCheck();
    },
    runDohCheck,
    stop() {
      isStopped = true;
      recheck.cancel();
    },
  });
}
