// Gives the send guard a place in the application.

import { selectorVersionOf } from '../../../shared/assistant/selector-versions';
import { createEndings } from '../../../shared/base/endings';
import type { SendGuard } from '../../assistant/send-guard/contract';
import { type ConsentApi, postConsent } from '../../assistant/send-guard/post-consent';
import { createSendGuard } from '../../assistant/send-guard/send-guard';
import { sendGuardUiPart } from '../../assistant/send-guard/ui-part';
import type { Feature, FeatureDeps } from './feature';

const FAST_DELAY_SCALE = 0.01;

export function wireSendGuard(deps: FeatureDeps): Feature<SendGuard, 'sendGuard'> {
  const { host, overrides, core, desktop, features, diagnostics, lang, now, timers } = deps;
  const log = deps.log.child('sendguard');
  if (overrides.fastSends) log.warn('jeda dan waktu ketik pagar kirim dipercepat untuk pengujian');

  const consentApi: ConsentApi = {
    apiUrl: deps.servers.api,
    fetch: (address, options) => host.session('').fetch(address, options),
    appVersion: host.app.version,
    accessToken: () => features.account.accessToken(),
  };
  const sendGuard = createSendGuard({
    dir: deps.userData,
    appVersion: host.app.version,
    registry: core.registry,
    runtime: core.runtime,
    userLimits: () => core.settings.get().ai,
    hubStatus: () => features.hub.status(),
    onSurroundingsChange: (listener) =>
      createEndings([core.settings.onChange(() => listener()), features.hub.onChange(() => listener())]).endAll,
    selectorVersionOf,
    recordConsent: (consent) => postConsent(consentApi, consent),
    recordRestriction: (type, reason) =>
      diagnostics.record({ kind: 'restriction_detected', service_type: type, reason }),
    // As a notice of the assistant it also comes through under "do not disturb", without a sound.
    notify: (notice) => desktop.notifications.showSystem({ ...notice, category: 'ai', onClick: deps.showWindow }),
    withdrawNotice: desktop.notifications.closeSystemByTagPrefix,
    privateNotifications: () => features.privacyScreen.isActive() || features.lock.isLocked(),
    isServiceLocked: (id) => features.lock.isServiceLocked(id),
    delayScale: overrides.fastSends ? FAST_DELAY_SCALE : 1,
    lang,
    now,
    timers,
    log,
  });
  const { start, stop, clearLocalData } = sendGuard;
  return { service: sendGuard, ui: sendGuardUiPart(sendGuard), start, stop, clearLocalData };
}
