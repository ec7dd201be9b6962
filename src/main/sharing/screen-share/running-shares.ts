// What services show to others at the moment. However a share ends, the host stops its pictures, so no page can keep
// them.
import type { CaptureChoice } from '../../../host/api';
import { createEndings } from '../../../shared/base/endings';
import type { ScreenShareView } from '../../../shared/sharing/screen-share';
import type { Logger } from '../../base/logging/log';
import type { Timers } from '../../base/timing/timers';
import type { CaptureContext } from '../../services/views/capture/capture-facts';
import { type CaptureSource, releaseSource } from './capture-source';

export type RunningSharesDeps = {
  newId: () => string;
  holdAwake: (serviceId: string, reason: string) => () => void;
  keepsAwake: () => boolean;
  onStarted: (share: ScreenShareView) => void;
  onChange: () => void;
  now: () => number;
  timers: Timers;
  log: Logger;
};
/**
 * releaseHolds is the one field that is replaced while a share runs, by renewHolds.
 */
type Share = {
  view: ScreenShareView;
  source: CaptureSource;
  control: AbortController;
  endings: ReturnType<typeof createEndings>;
  releaseHolds: () => void;
};

const SHARE_POLL_MS = 2_000;

export function createRunningShares(deps: RunningSharesDeps) {
  const { newId, holdAwake, keepsAwake, onStarted, onChange, now, timers, log } = deps;
  const running = new Map<string, Share>();

  /** Of the service that shows, and of a service that is shown. */
  const servicesOf = ({ view, source }: Pick<Share, 'view' | 'source'>) =>
    source.kind === 'service' ? [view.instanceId, source.instanceId] : [view.instanceId];

  // Answers one function that gives back all the holds taken here. With keepsAwake off the list is
  // empty, and calling the function releases nothing.
  function hold(share: Pick<Share, 'view' | 'source'>) {
    const holds = keepsAwake() ? servicesOf(share).map((id) => holdAwake(id, 'call')) : [];
    return createEndings(holds).endAll;
  }

  // Taking the share out of the map first makes a second end harmless: the abort or the release of
  // the source may report an end again, and that call finds no share. onChange comes last, when
  // list no longer has the share and its holds are given back.
  function end(shareId: string, reason: string) {
    const share = running.get(shareId);
    if (!share) return;
    running.delete(shareId);
    share.control.abort();
    share.endings.endAll();
    share.releaseHolds();
    releaseSource(share.source);
    log.info('berbagi layar selesai', { id: share.view.instanceId, sourceKind: share.source.kind, reason });
    onChange();
  }

  return Object.freeze({
    list: (): readonly ScreenShareView[] => [...running.values()].map(({ view }) => view),

    /** Null when the source has gone meanwhile. */
    start(context: CaptureContext, serviceName: string, source: CaptureSource): CaptureChoice | null {
      // A service is shown by its main frame, a screen or window by itself. Nothing is registered
      // or held yet, so answering null leaves nothing to undo.
      const video = source.kind === 'service' ? source.page.mainFrame : source.screen;
      if (!video) return null;
      const { instanceId, serviceType, frameKind, frame } = context;
      const view: ScreenShareView = Object.freeze({
        shareId: newId(),
        instanceId,
        serviceType,
        serviceName,
        frameKind,
        sourceKind: source.kind,
        sourceLabel: source.label,
        startedAt: now(),
      });
      const { shareId } = view;
      const control = new AbortController();
      const endings = createEndings();
      // Registered before the listeners below, because each of them ends the share by its id and
      // would otherwise find nothing.
      running.set(shareId, { view, source, control, endings, releaseHolds: hold({ view, source }) });
      if (source.kind !== 'service') endings.add(source.screen.onEnded(() => end(shareId, 'source_gone')));
      if (frameKind === 'subframe') {
        // A frame that its page takes away goes without a word.
        endings.add(timers.every(SHARE_POLL_MS, () => frame.isDetached && end(shareId, 'frame_gone')));
      }
      log.info('berbagi layar dimulai', { id: instanceId, frameKind, sourceKind: source.kind });
      onStarted(view);
      onChange();
      // The end can come from both sides: signal tells the host that the share is over, and
      // onEnded lets the host say that the page stopped it.
      return { video, signal: control.signal, onEnded: () => end(shareId, 'page_stopped') };
    },

    endWhere(reason: string, isMeant: (serviceIds: readonly string[], shareId: string) => boolean) {
      // Goes over a copy, so a share that onChange might start meanwhile is left alone. When one
      // service shows another, isMeant gets both ids, so a lock on either can end the share.
      for (const [shareId, share] of [...running]) if (isMeant(servicesOf(share), shareId)) end(shareId, reason);
    },

    /** The setting has changed. */
    renewHolds() {
      for (const share of running.values()) {
        // The old holds go back before new ones are taken, so none is left over; with the setting
        // off, none is taken.
        share.releaseHolds();
        share.releaseHolds = hold(share);
      }
    },
  });
}
