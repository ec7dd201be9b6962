// Answers a page that wants the microphone or the camera: from what was decided before, or by asking the person.
//
// The requests of one service wait for each other, so that two of them never open two dialogs; the second one then
// finds the answer to the first.
import type { Logger } from '../../base/logging/log';
import type { MediaAsker } from './media-asker';
import { decideMediaPermission, type MediaKind, parseMediaKinds } from './media-kinds';
import type { PermissionStore } from './permission-store';

export type MediaRequesterDeps = {
  store: Pick<PermissionStore, 'granted' | 'denied' | 'grant' | 'deny'>;
  ask: MediaAsker;
  /** The service has not been removed. */
  exists: (serviceId: string) => boolean;
  log: Logger;
};
type Asking = { readonly id: string; readonly name: string };
export type AskMedia = (
  service: Asking,
  kinds: readonly string[],
  /** All that does not depend on the person's answer still speaks for the request. */
  stillAllowed: () => boolean,
) => Promise<boolean>;

export function createMediaRequester({ store, ask, exists, log }: MediaRequesterDeps): AskMedia {
  const lastDecisions = new Map<string, Promise<boolean>>();

  async function decide(service: Asking, requested: readonly MediaKind[], stillAllowed: () => boolean) {
    const { id } = service;
    const isWanted = () => exists(id) && stillAllowed();
    const granted = store.granted(id);
    const verdict = decideMediaPermission({ granted, denied: store.denied(id), requested });
    if (verdict !== 'ask') return verdict === 'allow';
    if (!isWanted()) return false;

    const missing = requested.filter((kind) => !granted[kind]);
    const isAllowed = await ask(service, missing);
    if (isAllowed === null || !isWanted()) return false;
    if (isAllowed) store.grant(id, missing);
    else store.deny(id, missing);
    return isAllowed;
  }

  return (service, kinds, stillAllowed) => {
    const { id } = service;
    const requested = parseMediaKinds(kinds);
    if (!requested) return Promise.resolve(false);

    const previous = lastDecisions.get(id) ?? Promise.resolve(false);
    const decision = previous
      .then(() => decide(service, requested, stillAllowed))
      .catch((err) => {
        log.error('izin kamera/mikrofon gagal diputuskan', { id, err });
        return false;
      })
      .finally(() => {
        if (lastDecisions.get(id) === decision) lastDecisions.delete(id);
      });
    lastDecisions.set(id, decision);
    return decision;
  };
}
