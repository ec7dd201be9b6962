// The page's connections to other people: how many are up, and through how many of them it sends sound or pictures.
import type { MediaTracks } from './media-tracks';
import { apply, getterOf, replaceMethod } from './natives';
import { createWeakList } from './weak-list';

/** `isFromPerson` tells of a live track whether it carries the person's voice or face. */
export function watchConnections(
  tracks: Pick<MediaTracks, 'isLive'>,
  isFromPerson: (track: MediaStreamTrack) => boolean,
  onChange: () => void,
) {
  const connections = createWeakList<RTCPeerConnection>();
  /** Whether they were connected once; only then they are calls. */
  const calls = new WeakMap<object, boolean>();
  const isCall = calls.get.bind(calls);
  const note = calls.set.bind(calls);
  const stateOf = getterOf(RTCPeerConnection.prototype, 'connectionState');
  const trackOf = getterOf(RTCRtpSender.prototype, 'track');
  const { getSenders } = RTCPeerConnection.prototype;

  for (const method of ['setLocalDescription', 'setRemoteDescription']) {
    replaceMethod(RTCPeerConnection.prototype, method, async (native, receiver, args) => {
      const connection = receiver as RTCPeerConnection;
      if (isCall(connection) === undefined && stateOf(connection)) {
        note(connection, false);
        connections.add(connection);
        onChange();
      }
      return apply(native, receiver, args);
    });
  }

  function isSending(connection: RTCPeerConnection): boolean {
    const senders: RTCRtpSender[] = apply(getSenders, connection, []);
    for (let index = 0; index < senders.length; index++) {
      const track = trackOf(senders[index]) as MediaStreamTrack | null;
      if (track && tracks.isLive(track) && isFromPerson(track)) return true;
    }
    return false;
  }

  return {
    count() {
      let connected = 0;
      let sending = 0;
      const open = connections.keep((connection) => {
        const state = stateOf(connection);
        if (state === 'connected') note(connection, true);
        // A call that has lost its connection may find it again.
        if (isCall(connection) && (state === 'connected' || state === 'disconnected' || state === 'connecting')) {
          connected++;
          if (isSending(connection)) sending++;
        }
        return state !== 'closed';
      });
      return { open, connected, sending };
    },
  };
}
