// Makes the sockets of one client: what is the same for all its attempts is said here once.
import { createSecureContext, type SecureContext } from 'node:tls';
import { createQuietLog } from '../../../base/limits/quiet-log';
import { wsUrlFor } from './hub-address';
import { HubSocket, type HubSocketOptions } from './hub-socket';

export type SocketMakerDeps = Pick<
  HubSocketOptions,
  'userAgent' | 'resolveProxy' | 'checkServer' | 'lookup' | 'timing' | 'timers' | 'log'
> & {
  hubUrl: string;
  /** The certificates of the authorities to trust, as PEM. */
  tlsCa: () => readonly string[];
  now: () => number;
};
export type SocketMaker = (
  attempt: Pick<HubSocketOptions, 'id' | 'token' | 'onOpen' | 'onText' | 'onEnd'>,
) => HubSocket;

export function createSocketMaker({
  hubUrl,
  tlsCa,
  userAgent,
  resolveProxy,
  checkServer,
  lookup,
  timing,
  timers,
  now,
  log,
}: SocketMakerDeps): SocketMaker {
  const quiet = createQuietLog(log, now);
  // Reading hundreds of certificates holds up everything else, so it is done once.
  let context: SecureContext | undefined;

  function trust() {
    try {
      const ca = context ? [] : [...tlsCa()];
      if (ca.length > 0) context = createSecureContext({ ca });
    } catch (err) {
      quiet.warn('ca', 'CA sistem tidak bisa dibaca; memakai CA bawaan', { err });
    }
    return context;
  }

  return (attempt) =>
    new HubSocket({
      ...attempt,
      url: wsUrlFor(hubUrl),
      userAgent,
      resolveProxy,
      checkServer,
      lookup,
      trust,
      timing,
      timers,
      log,
      quiet,
    });
}
