// Whether a restart that nobody asked for would disturb somebody now.
import type { Host } from '../../../host/api';
import { attempt } from '../../../shared/base/attempt';
import type { QuietSources } from '../../online/updater/unseen/quiet-sources';
import type { Features } from '../features/feature-list';
import type { QuitGate } from '../quit/quit-gate';
import type { Core } from '../wiring/create-core';

export type QuietSourcesDeps = {
  host: Pick<Host, 'power'>;
  core: Pick<Core, 'registry' | 'runtime' | 'views' | 'downloads'>;
  features: Pick<Features, 'calls' | 'screenShare' | 'liveView' | 'transfer' | 'privacyScreen' | 'chat' | 'chatDrafts'>;
  gate: Pick<QuitGate, 'isQuitting'>;
};

export function createQuietSources({ host, core, features, gate }: QuietSourcesDeps): QuietSources {
  const { registry, runtime, views, downloads } = core;
  const someService = (holds: (id: string) => boolean) => registry.list().some(({ id }) => holds(id));

  return Object.freeze({
    quitStarted: gate.isQuitting,
    /** A desktop that does not tell counts as in use. */
    idleSeconds: () => attempt(host.power.idleSeconds, () => 0),
    callActive: () =>
      features.calls.capturing() ||
      features.screenShare.status().shares.length > 0 ||
      someService((id) => features.calls.inCall(id)),
    anyAudible: views.isAnyAudible,
    liveViewActive: () => features.liveView.isActive(),
    transferActive: () =>
      features.transfer.status().outgoing.length > 0 ||
      features.transfer.isImporting() ||
      someService((id) => Boolean(runtime.get(id)?.transfer)) ||
      features.chat.holdsInstall(),
    downloadsActive: () => downloads.list().some(({ state }) => state === 'progressing' || state === 'paused'),
    automationActive: () => someService((id) => Boolean(runtime.get(id)?.aiBusy)),
    privacyActive: () => features.privacyScreen.isActive(),
    pagesHoldUnload: async () => features.chatDrafts.isWriting() || views.anyPageHoldsUnload(),
  });
}
