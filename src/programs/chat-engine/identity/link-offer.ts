// The new device's side of linking: it offers its key, and waits for the first device's answer.
import type { EngineEventParams } from '../../../shared/chat/engine-protocol';
import { RELAY_LIMITS } from '../../../shared/chat/relay-protocol';
import type { Emit } from '../core-pipe';
import { EngineError, ignoreRefusal } from '../engine-error';
import type { RelayLink } from '../relay/relay-link';
import type { Store } from '../store/store';
import { isCertified, isListed, readList } from './certificates';
import { type LinkSecrets, newLinkCode, qrOf, readNote, secretsOf, writeNote } from './link-code';
import type { OwnDevice } from './own-device';
import { type KeyPair, newId, newKeyPair } from './signatures';

/**
 * Stored whole, private key included, since the certificate in the answer is only of use with
 * these keys.
 */
type Offer = { secrets: LinkSecrets; deviceId: string; keys: KeyPair; expiresAt: number };
export type LinkOfferDeps = {
  accountId: string;
  store: Store;
  relay: Pick<RelayLink, 'ask' | 'connect' | 'state'>;
  own: Pick<OwnDevice, 'get' | 'adopt' | 'logIn'>;
  emit: Emit;
};

/** `start`, `cancel` and `look` must not overlap. */
export function createLinkOffer({ accountId, store, relay, own, emit }: LinkOfferDeps) {
  /** Kept, because it may be approved while this engine is not running. */
  const current = store.value<Offer | null>('link offer', null);
  let expiry: NodeJS.Timeout | undefined;

  // Stops the timer first, so that no `expired` event follows the outcome told here.
  function finish({ expiresAt }: Offer, outcome: Omit<EngineEventParams<'event.link'>, 'expires_at_ms'>) {
    clearTimeout(expiry);
    current.set(null);
    emit('event.link', { ...outcome, expires_at_ms: expiresAt });
  }

  // Takes the relay's answer through its checks, adopts the device and logs it in. Without an
  // offer, or once this device has its certificate, it does nothing.
  async function look() {
    const offer = current.get();
    if (!offer || own.get()) return;
    const { answer, account } = await relay.ask('readLinkAnswer', { lookupId: offer.secrets.lookupId });
    // Without an answer, an offer ends only when its time is up. An answer that is there is taken
    // even after that.
    if (!answer) return Date.now() >= offer.expiresAt ? finish(offer, { state: 'expired' }) : undefined;

    const fail = (kind: string) => finish(offer, { state: 'failed', class: kind });
    const certificate = readNote(offer.secrets, 'answer', answer);
    // A note that could not be read gives null, which fails the first comparison.
    const isOurs =
      certificate?.accountId === accountId &&
      certificate.deviceId === offer.deviceId &&
      certificate.deviceKey === offer.keys.publicKey;
    if (!isOurs || !isCertified(certificate)) return fail('link_transfer_invalid');
    // The relay must show the same identity key that signed the certificate; only then is its list
    // worth reading.
    if (account.list?.identityKey !== certificate.identityKey) return fail('link_identity_changed');
    const list = readList(accountId, account.list);
    // The list must name this device's id together with its key.
    if (!list || !isListed(list, certificate)) return fail('link_register_failed');
    try {
      own.adopt({ certificate, keys: offer.keys, identity: null }, list);
    } catch (error) {
      // Not `finish`: the offer and its keys stay stored, so a later `look` can try again.
      emit('event.link', { state: 'failed', class: 'link_store_failed', expires_at_ms: offer.expiresAt });
      throw error;
    }
    // Only after `adopt`, because this deletes the stored offer, and with it the keys if they were
    // saved nowhere else.
    finish(offer, { state: 'completed' });
    await own.logIn();
  }

  /** False when it is too late. */
  async function withdraw(isReplaced: boolean) {
    const offer = current.get();
    // True when there is nothing to withdraw, false when this device is already linked.
    if (!offer || own.get()) return !own.get();
    // The relay decides between withdrawal and approval. If the approval came first, `look`
    // fetches its answer, and the caller gets false.
    const { isWithdrawn } = await relay.ask('withdrawLink', { lookupId: offer.secrets.lookupId, isReplaced });
    if (isWithdrawn) finish(offer, { state: 'cancelled' });
    else await look().catch(ignoreRefusal);
    return isWithdrawn;
  }

  return Object.freeze({
    look,
    async start(label: string) {
      await relay.connect();
      // Must come before the new offer is stored, which would overwrite the keys of one that was
      // just approved.
      if (!(await withdraw(true))) throw new EngineError('busy', { detail: 'link_registering' });

      const code = newLinkCode();
      const [secrets, deviceId, keys] = [secretsOf(code, accountId), newId(), newKeyPair()];
      const expiresAt = Date.now() + RELAY_LIMITS.linkOfferMs;
      // Stored before the relay hears of it, so no approval can arrive for keys that are not kept.
      // If `offerLink` fails, the next `start` withdraws this one.
      current.set({ secrets, deviceId, keys, expiresAt });
      const offer = writeNote(secrets, 'offer', { deviceId, deviceKey: keys.publicKey, label, expiresAt });
      await relay.ask('offerLink', { lookupId: secrets.lookupId, offer });
      // The offer itself stays until the relay has said that nobody approved it in its last moment.
      expiry = setTimeout(
        () => own.get() || emit('event.link', { state: 'expired', expires_at_ms: expiresAt }),
        expiresAt - Date.now(),
      );
      emit('event.link', { state: 'waiting', expires_at_ms: expiresAt });
      return { qr: qrOf(code), code, expires_at_ms: expiresAt, sig_pub: keys.publicKey };
    },
    async cancel() {
      // Without an offer `withdraw` does not ask the relay, so no connection is needed.
      if (current.get()) await relay.connect();
      return withdraw(false);
    },
  });
}
