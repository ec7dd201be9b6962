// Lets services show screens, windows and each other to others, but only what a person picks, each time anew. This part
// knows whether that is allowed at all; until a service asks, nothing is shared, and the rest is not loaded.
import { resolveCallsSettings } from '../../../shared/app/settings';
import { createEndings } from '../../../shared/base/endings';
import { createEvent } from '../../../shared/base/event';
import { loadOnce } from '../../../shared/base/load-once';
import type { ScreenShareStatus } from '../../../shared/sharing/screen-share';
import type { ShareFacts } from '../../services/views/capture/capture-decisions';
import type { ScreenShareService } from './contract';
import type { ScreenShareDeps } from './screen-share-deps';
import type { Sharing } from './sharing';

const NOTHING_SHARED: ReturnType<Sharing['state']> = { shares: [], pickerOpen: false, blocked: [] };

export function createScreenShare(deps: ScreenShareDeps): ScreenShareService {
  const { settings, log } = deps;
  const changed = createEvent<ScreenShareStatus>((err) => log.warn('pendengar berbagi layar gagal', { err }));
  const endings = createEndings();
  let sharing: Sharing | null = null;
  let isServerOff = false;
  let isRunning = false;
  let lastStatus = '';

  // When both are off, the person's own setting is named before the server. Until the rest is
  // loaded, NOTHING_SHARED fills the remaining fields, so the shape stays the same.
  function status(): ScreenShareStatus {
    const isSetOff = !resolveCallsSettings(settings.get()).screenShare.enabled;
    return {
      available: true,
      enabled: !isSetOff && !isServerOff,
      disabledReason: isSetOff ? 'setting' : isServerOff ? 'server' : null,
      ...(sharing?.state() ?? NOTHING_SHARED),
    };
  }

  // A change of any setting comes through here, so the status is compared as text and emitted only
  // if something in it differs.
  function tell() {
    const current = status();
    const text = JSON.stringify(current);
    if (text === lastStatus) return;
    lastStatus = text;
    changed.emit(current);
  }

  // Takes isRunning into account, which status leaves out: before start and after stop a request
  // meets settingEnabled false, even if the status says enabled.
  function shareFacts(serviceId: string, requestsLastMinute = 0): ShareFacts {
    const { enabled, pickerOpen, blocked } = status();
    return {
      settingEnabled: isRunning && enabled,
      isServerOff,
      isPickerOpen: pickerOpen,
      requestsLastMinute,
      violationBlocked: blocked.includes(serviceId),
    };
  }

  // The import takes time, and stop may come meanwhile. isRunning is therefore read after it, and
  // a sharing made too late is not started.
  const load = loadOnce(async () => {
    const { createSharing } = await import('./sharing');
    sharing = createSharing(deps, { shareFacts, onChange: tell });
    if (isRunning) sharing.start();
    return sharing;
  });

  return Object.freeze({
    status,
    onChange: changed.on,
    // Loads nothing: while sharing is null there is no share to stop.
    stopSharing: (target: string) => sharing?.stopSharing(target),
    handlePermissionRequest: async (context) => (await load()).request(context),
    handleDisplayMediaRequest: async (serviceId, asked) => (await load()).capture(serviceId, asked),

    setServerOff() {
      if (isServerOff) return;
      // Set before the shares end, so that a status told while they do already says off. Nothing
      // sets it back during this run.
      isServerOff = true;
      log.warn('berbagi layar dimatikan dari server');
      sharing?.endAll('server_off');
      tell();
    },

    start() {
      isRunning = true;
      endings.add(settings.onChange(tell));
      log.info('berbagi layar siap');
    },
    async stop() {
      // Comes first, so that a load still under way sees it.
      isRunning = false;
      endings.endAll();
      sharing?.stop();
      changed.clear();
    },
  } satisfies ScreenShareService);
}
