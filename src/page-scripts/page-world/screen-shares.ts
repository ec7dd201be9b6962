// What the page shows of the screen: tells of each request and of what came of it, and ends what the core wants ended.
import type { ServiceMediaMessage } from '../../shared/services/page-message-schemas';
import { ALL_SHARES, CAPTURED_TRACKS_MAX } from '../../shared/services/page-messages';
import type { MediaTracks, TrackGroup } from './media-tracks';
import { apply, replaceMethod } from './natives';

type Surface = Extract<ServiceMediaMessage, { k: 'gdm' }>['surface'];

const parseSurface = (surface: unknown): Surface =>
  surface === 'monitor' || surface === 'window' || surface === 'browser' ? surface : null;

export function watchShares(tracks: MediaTracks, report: (message: ServiceMediaMessage) => void) {
  const prefix = `${Date.now().toString(36)}-`; // the core may still speak of the last document's shares
  const shares = new Map<string, TrackGroup>();
  const find = shares.get.bind(shares);
  const keep = shares.set.bind(shares);
  const forget = shares.delete.bind(shares);
  const visitAll = shares.forEach.bind(shares);
  let lastNumber = 0;

  function follow(id: string, stream: unknown) {
    const share = tracks.createGroup();
    const count = { audio: 0, video: 0 };
    keep(id, share);
    tracks.visit(stream, (track, kind) => {
      share.add(track);
      if (count[kind] < CAPTURED_TRACKS_MAX) count[kind]++;
    });
    report({ k: 'gdm_result', gdm: id, ok: true, share: id, ...count });
  }

  replaceMethod(MediaDevices.prototype, 'getDisplayMedia', async (native, devices, args) => {
    const options = args[0] as DisplayMediaStreamOptions | undefined;
    const video = options?.video as { displaySurface?: unknown } | undefined;
    const id = prefix + ++lastNumber;
    report({ k: 'gdm', gdm: id, audio: !!options?.audio, surface: parseSurface(video?.displaySurface) });
    try {
      const stream = await apply(native, devices, args);
      follow(id, stream);
      return stream;
    } catch (error) {
      report({ k: 'gdm_result', gdm: id, ok: false, share: null, video: 0, audio: 0 });
      throw error;
    }
  });

  function end(share: TrackGroup, id: string) {
    forget(id);
    share.end();
    report({ k: 'stop_ack', share: id, ok: true });
  }

  return {
    /** Tells of the shares that have ended, and answers whether any is left. */
    update(): boolean {
      let isAnyLeft = false;
      visitAll((share, id) => {
        if (share.countLive() > 0) {
          isAnyLeft = true;
          return;
        }
        forget(id);
        report({ k: 'share_ended', share: id });
      });
      return isAnyLeft;
    },
    end(id: string) {
      const share = find(id);
      if (id === ALL_SHARES) visitAll(end);
      else if (share) end(share, id);
      else report({ k: 'stop_ack', share: id, ok: false });
    },
  };
}
