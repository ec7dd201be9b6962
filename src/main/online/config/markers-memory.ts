// Reads the topics' versions from the account API, and remembers its last answer for all who ask there.
import type { ConfigMarkers } from '../../../shared/online/remote-config';
import type { ConfigContext } from './config-context';

export type MarkersMemory = ReturnType<typeof createMarkersMemory>;

export function createMarkersMemory({ api, ended, timers, log }: ConfigContext) {
  let held: { markers: ConfigMarkers; etag: string | null } | null = null;
  let isSupported: boolean | null = null;
  let lastReadAt = timers.monotonicMs();

  function noteRead() {
    lastReadAt = timers.monotonicMs();
  }

  return Object.freeze({
    held: () => held,
    /** Null until the endpoint has answered. */
    isSupported: () => isSupported,
    lastReadAt: () => lastReadAt,
    /** They also come with the account's data. */
    noteRead,
    async read(waitS: number, signal = ended) {
      const result = await api.markers(waitS, held?.etag ?? null, signal);
      if (result.kind === 'ok') held = { markers: result.value, etag: result.etag };
      if (result.kind === 'ok' || result.kind === 'not_modified') {
        isSupported = true;
        noteRead();
      } else if (result.kind === 'unsupported' && isSupported !== false) {
        isSupported = false;
        log.info('api tanpa GET /v1/desktop/config/versions (api lama); penanda tidur');
      }
      return result;
    },
  });
}
