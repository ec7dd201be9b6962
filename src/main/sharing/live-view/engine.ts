// The heavy half of live view, loaded at its first use: the sessions with their encoder and their remote input.
import { randomBytes } from 'node:crypto';
import type { Host } from '../../../host/api';
import { computeSas } from '../../../shared/sharing/live-view-session-code';
import type { Logger } from '../../base/logging/log';
import type { Timers } from '../../base/timing/timers';
import type { ViewManager } from '../../services/views/manager/view-manager';
import { createCaptureTickets } from './encoder/capture-tickets';
import { createEncoderHost } from './encoder/encoder-host';
import { createRemoteInput } from './input/remote-input';
import type { LiveViewSessionDeps } from './sessions/session-deps';
import { createLiveViewSessions, type LiveViewSessions } from './sessions/sessions';

export type SessionPorts = Pick<LiveViewSessionDeps, 'sendHub' | 'policy' | 'pin' | 'team' | 'effects'>;
export type EngineDeps = {
  host: Host;
  views: ViewManager;
  pagesDir: string;
  now: () => number;
  timers: Timers;
  log: Logger;
};
export type LiveViewEngine = { sessions: LiveViewSessions; probe(): void; dispose(): void };

/**
 * The encoder and the sessions need each other. The encoder is built first and reaches `sessions`
 * only inside callbacks, which run once a window is open, when both exist.
 */
export function createLiveViewEngine(
  { host, views, pagesDir, now, timers, log }: EngineDeps,
  ports: SessionPorts,
): LiveViewEngine {
  const { platform } = host.app;
  // One register for both sides: the encoder asks it whether a ticket is valid, and the sessions
  // receive it whole.
  const tickets = createCaptureTickets({ now });

  const encoder = createEncoderHost({
    host,
    pagesDir,
    onMessage: (...report) => sessions.onEncoder(...report),
    // One page encodes for all sessions, so its loss ends them all.
    onGone: () => sessions.endAll('error'),
    hasValidTicket: tickets.hasValid,
    // The grant is taken before the page is looked up, so it is spent even if that service has no
    // page.
    grantCapture() {
      const grant = sessions.takeCaptureGrant();
      return grant && views.pageOf(grant.instanceId);
    },
    timers,
    log: log.child('encoder'),
  });

  const sessions: LiveViewSessions = createLiveViewSessions({
    ...ports,
    encoder,
    tickets,
    views: { ...views.remote, wake: views.sleep.wake, pageId: (id) => views.pageOf(id)?.id ?? null },
    // Each call builds a separate remote input for its owner.
    createInput: (owner) => createRemoteInput({ views, platform, timers, log: log.child('input') }, owner),
    computeSas,
    // Nine random bytes give twelve characters in base64url, without padding.
    newId: () => randomBytes(9).toString('base64url'),
    now,
    timers,
    log: log.child('session'),
  });

  // `dispose` closes the encoder without calling `onGone`, so it does not end the sessions by
  // itself.
  return Object.freeze({ sessions, probe: encoder.probe, dispose: encoder.dispose });
}
