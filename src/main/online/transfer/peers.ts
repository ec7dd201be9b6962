// The user's other computers. A fingerprint is always computed here: the server's word for it is not enough.
import type { TransferPeer } from '../../../shared/online/transfer-status';
import type { TransferApi } from './api/transfer-api';
import type { Peer } from './api/wire-formats';
import { deviceKeyFingerprint, parsePeerPublicKey } from './sealing/keys';
import type { PeerPins } from './stores/peer-pins';
import { errorCodeOf, transferError } from './transfer-errors';
import type { TransferText } from './transfer-texts';

function fingerprintOf({ key }: Peer): string | null {
  const publicKey = parsePeerPublicKey(key?.public_key);
  const fingerprint = publicKey && deviceKeyFingerprint(publicKey);
  return fingerprint === key?.fingerprint ? fingerprint : null;
}

export type PeersDeps = { api: Pick<TransferApi, 'peers'>; pins: PeerPins; text: TransferText };
export type Peers = ReturnType<typeof createPeers>;

export function createPeers({ api, pins, text }: PeersDeps) {
  function viewOf(peer: Peer): TransferPeer {
    const { id, name, platform, online } = peer;
    const keyFingerprint = fingerprintOf(peer);
    return {
      desktopClientId: id,
      name,
      platform,
      appVersion: peer.app_version,
      online,
      lastSeenAt: peer.last_seen_at,
      signedInAt: peer.key?.registered_at ?? null,
      keyFingerprint,
      supported: keyFingerprint !== null,
      pin: keyFingerprint === null ? null : pins.state(id, keyFingerprint),
    };
  }

  async function fetchAll(): Promise<Peer[]> {
    const peers = await api.peers().catch((error) => {
      throw transferError(text, errorCodeOf(error) === 'signed_out' ? 'signed_out' : 'offline', 'load_failed');
    });
    pins.noteListed(peers.map(({ id }) => id));
    return peers;
  }

  /** One that can receive. */
  async function fetchReceiver(id: string) {
    const peer = (await fetchAll()).find((listed) => listed.id === id);
    if (!peer) throw transferError(text, 'peer_not_found', 'not_found');
    const fingerprint = fingerprintOf(peer);
    if (!peer.key || fingerprint === null) throw transferError(text, 'peer_key_missing');
    return { peer, fingerprint, publicKey: peer.key.public_key };
  }

  return Object.freeze({
    list: async () => (await fetchAll()).map(viewOf),
    fetchReceiver,
    /** The user has compared the fingerprints. */
    async trust(id: string, compared: string) {
      const { peer, fingerprint } = await fetchReceiver(id);
      if (fingerprint !== compared) throw transferError(text, 'peer_key_changed');
      pins.trust(id, fingerprint);
      return viewOf(peer);
    },
  });
}
