// Carries live view's signalling in both directions. What a frame holds is never logged.
import * as v from 'valibot';
import { errName } from '../../../../shared/base/error-name';
import { issuePaths } from '../../../../shared/base/schema-problems';
import { LiveViewDesktopFrameSchema, type LiveViewHubFrame } from '../../../../shared/sharing/live-view-frames';
import { LIVE_VIEW_LIMITS } from '../../../../shared/sharing/live-view-limits';
import { byteLength, encodeFrame } from '../frames/frame-text';
import { createListeners } from '../guarded';
import type { HubLink } from '../link/hub-link';
import type { ForwardingDeps } from './forwarding';

export type LinkForLiveView = Pick<HubLink, 'linkId' | 'sendText'>;

export function createLiveViewForwarding({ hub, onOfferChange, quiet }: ForwardingDeps, link: LinkForLiveView) {
  const listeners = createListeners<LiveViewHubFrame>(quiet, 'pendengar live_view melempar error', onOfferChange);

  function checkAndSend(frame: object): boolean {
    const op = 'op' in frame && typeof frame.op === 'string' ? frame.op.slice(0, 32) : null;
    const checked = v.safeParse(LiveViewDesktopFrameSchema, frame);
    if (!checked.success) {
      quiet.warn('lv-out-invalid', 'frame live_view tidak sah tidak dikirim', { op, problems: issuePaths(checked) });
      return false;
    }
    const text = encodeFrame(checked.output);
    const bytes = byteLength(text);
    if (bytes <= LIVE_VIEW_LIMITS.frameMaxBytes) return link.sendText(text);
    quiet.warn('lv-out-large', 'frame live_view melebihi 64 KiB tidak dikirim', { op, bytes });
    return false;
  }

  function send(frame: object): boolean {
    try {
      return link.linkId() !== null && hub.liveViewSupported() && checkAndSend(frame);
    } catch (error) {
      quiet.warn('lv-out-failed', 'frame live_view gagal dikirim', { err: errName(error) });
      return false;
    }
  }

  return Object.freeze({
    send,
    onFrame: listeners.on,
    hasListeners: listeners.exist,

    receive(frame: LiveViewHubFrame): void {
      const { op, sid } = frame;
      if (!hub.liveViewSupported()) {
        quiet.warn('lv-in-ungated', 'frame live_view tanpa fitur live_view di hello diabaikan', { op });
      } else if (listeners.exist()) {
        quiet.debug(`lv-in-${op}`, 'frame live_view diterima', { op, sid });
        listeners.emit(frame);
      } else {
        // A viewer must not wait for an answer that never comes.
        if (op === 'start')
          send({ v: 1, type: 'live_view', op: 'state', sid, state: 'rejected', reason: 'live_view_disabled' });
        quiet.warn('lv-in-unhandled', 'frame live_view tanpa penanganan diabaikan', { op });
      }
    },
  });
}
