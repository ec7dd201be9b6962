// Tells the remote configuration of new versions, and the inventory of those that are in force.
import { attempt } from '../../../../shared/base/attempt';
import type { Unsubscribe } from '../../../../shared/base/event';
import type {
  AppliedConfigSource,
  ConfigHello,
  ConfigHint,
  HelloConfig,
  TopicVersions,
} from '../../../../shared/online/remote-config';
import { createListeners } from '../guarded';
import type { ForwardingDeps } from './forwarding';

export function createConfigForwarding({ hub, onOfferChange, quiet }: ForwardingDeps) {
  const hints = createListeners<ConfigHint>(quiet, 'pendengar config_changed melempar error', onOfferChange);
  const hellos = createListeners<ConfigHello>(quiet, 'pendengar hello config melempar error');
  let report: { source: AppliedConfigSource; unsubscribe: Unsubscribe } | null = null;
  const counts = { delivered: 0, ignored: 0 };

  const isFollowed = () => hub.configSupported() === true && hints.exist();

  function detachReport() {
    const former = report;
    report = null;
    attempt(
      () => former?.unsubscribe(),
      (err) => quiet.warn('config-detach', 'langganan versi pengaturan terapan gagal dilepas', { err }),
    );
  }

  return Object.freeze({
    onConfigChanged: hints.on,
    onConfigHello: hellos.on,
    isFollowed,
    detachReport,
    /** Of frames, for tests. */
    counts: () => ({ ...counts }),
    noteUnreadable: () => void counts.ignored++,

    receive({ scope, topics, spreadMs, ignored }: ConfigHint & { ignored: number }): void {
      if (hub.configSupported() !== true) {
        counts.ignored++;
        quiet.warn('config-in-ungated', 'frame config_changed tanpa fitur config_changed di hello diabaikan');
        return;
      }
      if (ignored > 0)
        quiet.debug('config-in-topics', 'topik config_changed di luar desktop diabaikan', { scope, ignored });
      if (Object.keys(topics).length === 0) return;
      counts.delivered++;
      hints.emit({ scope, topics: Object.freeze(topics), spreadMs });
    },

    /** The hub sends such frames only to a desktop that asked for them, in the dashboard's part of its inventory. */
    noteHello: (config: HelloConfig | null) =>
      hellos.emit({ live: isFollowed() && hub.webSupported() && hub.inventorySupported(), config }),

    attachReport(source: AppliedConfigSource): Unsubscribe {
      detachReport();
      const attached = { source, unsubscribe: () => {} };
      report = attached;
      try {
        attached.unsubscribe = source.onAppliedChange(() => report === attached && onOfferChange());
      } catch (err) {
        quiet.warn('config-attach', 'langganan versi pengaturan terapan gagal', { err });
      }
      onOfferChange();
      return () => {
        if (report !== attached) return;
        detachReport();
        onOfferChange();
      };
    },

    /** Null while the hub is not to be told. */
    appliedVersions(): TopicVersions | null {
      if (!report || !isFollowed()) return null;
      try {
        return { ...report.source.applied() };
      } catch (err) {
        quiet.warn('config-applied', 'versi pengaturan terapan tidak terbaca; app.config dikirim kosong', { err });
        return {};
      }
    },
  });
}
