// Without live view nobody can watch a service from elsewhere, and whoever asks the hub for it is told so.

import { resolveLiveViewSettings, resolveLiveViewSettingsV2 } from '../../../shared/app/settings';
import type { Lang } from '../../../shared/base/language';
import type { Logger } from '../../base/logging/log';
import type { SettingsService } from '../../base/settings/settings-service';
import { markSubstitute } from '../../base/substitutes/substitute';
import { refuseWith } from '../../base/substitutes/unavailable';
import type { EventSource } from '../../base/ui-parts/event-sources';

export type LiveViewSubstituteDeps = {
  /**
   * Reading and listening are all it can do with the settings; it has no way to change them.
   */
  settings: Pick<SettingsService, 'get' | 'onChange'>;
  sendToHub: (frame: object) => void;
  lang: () => Lang;
  log: Logger;
};
type HubFrame = {
  readonly op: string;
  readonly sid: string;
  readonly redeliver?: boolean;
  readonly resume?: boolean;
};

const UNAVAILABLE = {
  id: 'Tampilan Langsung belum tersedia di versi aplikasi ini.',
  en: 'Live View is not available in this version of the app.',
};

/**
 * The constant type keeps ok as the literal false, so callers can tell this result from a success
 * by that field.
 */
const unavailable = async () => ({ ok: false, reason: 'unavailable' }) as const;
const nothing = async () => {};

export function createLiveViewSubstitute({ settings, sendToHub, lang, log }: LiveViewSubstituteDeps) {
  // Made for calls that have no result to carry a refusal: the promise is rejected, with the text
  // in the language that lang gives.
  const refuse = refuseWith(lang, UNAVAILABLE);

  // Built afresh from the settings at each call. What the user has chosen is passed through, while
  // all that would need a working live view is fixed at off, null or empty.
  function status() {
    const current = settings.get();
    const { inputPolicy, lanDirect, compat, newServicePermission } = resolveLiveViewSettingsV2(current);
    return {
      available: false,
      enabled: false,
      pinSet: false,
      pinLockedUntil: null,
      disabledReason: null,
      webControl: current.webControl.enabled,
      hubSupported: false,
      allowWhileLocked: false,
      relayOnly: resolveLiveViewSettings(current).relayOnly,
      sessions: [],
      inputPolicy,
      lanDirect,
      compat,
      newServicePermission,
    };
  }

  /** The settings page shows what is chosen even though nothing uses it. */
  const onChange: EventSource<'liveView:changed'> = (listener) =>
    settings.onChange((next, previous) => {
      // The parts are compared by their content, so a new object with the same values is no
      // change. A change of theme alone therefore stays silent, while a new relayOnly is told.
      const isSame =
        next.webControl.enabled === previous.webControl.enabled &&
        JSON.stringify(next.liveView) === JSON.stringify(previous.liveView);
      // Hands over the whole status instead of the settings that changed; status reads them again
      // through get.
      if (!isSame) listener(status());
    });

  return markSubstitute({
    status,
    onChange,
    // Switching off succeeds because that is already the state. Only the wish to switch on is
    // refused.
    setEnabled: async (isWanted: boolean) => (isWanted ? unavailable() : ({ ok: true } as const)),
    changePin: unavailable,
    resetPin: unavailable,
    setOptions: unavailable,
    setServicePermission: refuse,
    setAllPermissions: refuse,
    stopSession: nothing,
    pauseRemote: nothing,
    // Answers with an empty list rather than a refusal, so a caller can show it like any other
    // history.
    history: () => [],
    clearHistory: nothing,

    // Nothing to report in the same shape as a real inventory, so whoever collects it needs no
    // special case.
    inventory: () => ({ liveView: null, permissions: {} }),
    appStatus: () => ({ enabled: false, active: false }),
    isActive: () => false,
    teamOwnerPin: { prove: unavailable, matches: async () => false },
    endAll: nothing,
    clearLocalData: nothing,

    /** A viewer must not wait for an answer that never comes. */
    handleHubFrame({ op, sid, redeliver, resume }: HubFrame) {
      // Only a start has somebody waiting for a first answer. Other frames belong to a session
      // that was never accepted here.
      if (op !== 'start') return;
      // Both marks are optional, and a missing one counts as false. Either is enough: the viewer
      // then hears that its session has ended, not that live view is disabled.
      const hadBegun = redeliver === true || resume === true;
      const answer = hadBegun
        ? { state: 'ended', reason: 'desktop_restarted' }
        : { state: 'rejected', reason: 'live_view_disabled' };
      log.info('frame live_view start ditolak stub', { sid, reason: answer.reason });
      // A failure to send is logged and goes no further, so it can't break the handling of hub
      // frames in the caller.
      try {
        sendToHub({ v: 1, type: 'live_view', op: 'state', sid, ...answer });
      } catch (err) {
        log.warn('frame live_view stub gagal dikirim', { err });
      }
    },

    start() {},
    stop: nothing,
  });
}
