// Brings a new sign-in to the disk at once. The browser writes its cookies only every half minute, and whoever signed in
// just before a crash would have to do it again.
import type { Session } from '../../../host/api';
import { errName } from '../../../shared/base/error-name';
import type { Logger } from '../../base/logging/log';
import type { CancelTimer, Timers } from '../../base/timing/timers';
import { authCookieClass, cookieKey } from './auth-cookies';

const QUIET_MS = 1_000; // a sign-in sets several cookies
/** Of one cookie: a sign-in may replace the guest's, and more on the way. But sites renew theirs all day, which can wait. */
const MAX_VALUES = 5;

export type NewSignInsDeps = { timers: Pick<Timers, 'after'>; log: Pick<Logger, 'debug'> };

export function createNewSignIns({ timers, log }: NewSignInsDeps) {
  const followed = new WeakSet<Pick<Session, 'cookies'>>();

  return Object.freeze({
    /** `keep` makes cookies last that would end with the browser. */
    follow(session: Pick<Session, 'cookies'>, keep: () => Promise<unknown>): void {
      if (followed.has(session)) return;
      followed.add(session);
      const { cookies } = session;
      const known = new Map<string, readonly string[]>();
      let cancelFlush: CancelTimer = () => {};
      async function bringToDisk() {
        await keep();
        await cookies.flush();
      }
      cookies.onChanged(({ cookie, cause, isRemoved }) => {
        const key = cookieKey(cookie);
        if (isRemoved && cause !== 'overwrite') known.delete(key); // the next one is another sign-in
        if (isRemoved || authCookieClass(cookie.name) === null) return;
        const values = known.get(key) ?? [];
        if (values.length === MAX_VALUES || values.includes(cookie.value)) return;
        known.set(key, [...values, cookie.value]);
        cancelFlush();
        cancelFlush = timers.after(QUIET_MS, () => {
          bringToDisk().catch((err) => log.debug('login baru belum tertulis', { errName: errName(err) }));
        });
      });
    },
  });
}
