// The user's other computers. A fingerprint is always computed here: the server's word for it is not enough.
import type { TransferPeer } from '../../../shared/online/transfer-status';
import type { Peer } from './api/wire-formats';
import { deviceKeyFingerprint, parsePeerPublicKey } from './sealing/keys';
import type { TransferContext } from './transfer-context';
import { errorCodeOf, transferError } from './transfer-errors';

function fingerprintOf({ key }: Peer): string | null {
  const publicKey = parsePeerPublicKey(key?.public_key);
  const fingerprint = publicKey && deviceKeyFingerprint(publicKey);
  return fingerprint === key?.fingerprint ? fingerprint : null;
}

export function viewOfPeer({ pins }: TransferContext, peer: Peer): TransferPeer {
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

export async function fetchPeers(context: TransferContext): Promise<Peer[]> {
  const peers = await context.api.peers().catch((error) => {
    throw transferError(context, errorCodeOf(error) === 'signed_out' ? 'signed_out' : 'offline', 'load_failed');
  });
  context.pins.noteListed(peers.map(({ id }) => id));
  return peers;
}

/** One that can receive. */
export async function fetchPeer(context: TransferContext, id: string) {
  const peer = (await fetchPeers(context)).find((listed) => listed.id === id);
  if (!peer) throw transferError(context, 'peer_not_found', 'not_found');
  const fingerprint = fingerprintOf(peer);
  if (!peer.key || fingerprint === null) throw transferError(context, 'peer_key_missing');
  return { peer, fingerprint, publicKey: peer.key.public_key };
}
