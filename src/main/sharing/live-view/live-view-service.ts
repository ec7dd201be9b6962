// Live view as the application sees it: its switch, PIN, options and status. The engine runs the sessions.
import { join } from 'node:path';
import { resolveLiveViewSettings, resolveLiveViewSettingsV2 } from '../../../shared/app/settings';
import { attempt } from '../../../shared/base/attempt';
import { createEndings } from '../../../shared/base/endings';
import { createEvent } from '../../../shared/base/event';
import { loadOnce } from '../../../shared/base/load-once';
import type { LiveViewResult, LiveViewStatus } from '../../../shared/sharing/live-view-status';
import { createTimerSlot } from '../../base/timing/timer-slot';
import type { LiveViewService } from './contract';
import type { LiveViewEngine } from './engine';
import { createHistoryStore } from './history-store';
import type { LiveViewDeps } from './live-view-deps';
import { createLiveViewNotifier, LIVE_VIEW_TAG_PREFIX } from './notices/notifier';
import { createOwnerPin, refusal } from './pin/owner-pin';
import { createPinStore } from './pin/pin-store';
import { createPolicySources } from './policy-sources';
import { createServicePermissions } from './service-permissions';
import type { SessionEffects } from './sessions/session-deps';

/**
 * Counted from start when live view is already on. Switching it on by hand uses the shorter wait
 * below.
 */
const PROBE_AFTER_START_MS = 20_000;
const PROBE_AFTER_SWITCH_MS = 1_000;

/**
 * Wires the PIN, permissions, policy, notices and history around an engine that is loaded only at
 * its first use. Changes in the neighbours lead to reevaluate, which lets running sessions check
 * themselves and then emits the status if it differs. What the sessions report comes back through
 * the effects.
 */
export function createLiveView(deps: LiveViewDeps): LiveViewService {
  const { userData, platform, settings, registry, runtime, views, neighbours, notifications, showWindow } = deps;
  const { onPersistentFailure, lang, now, timers, log } = deps;
  const changed = createEvent<LiveViewStatus>((err) => log.warn('pendengar status Tampilan Langsung gagal', { err }));
  const ends = createEndings();
  const probeTimer = createTimerSlot(timers);
  // Moves forward only: start works from 'new' alone, so a stopped service cannot be started
  // again. Outside 'running', emit stays silent and withEngine drops its uses.
  let phase: 'new' | 'running' | 'stopped' = 'new';
  let lastKey = '';
  // Null until withEngine has loaded it. Code that uses "engine?." therefore does nothing, or
  // falls back to an empty list, while no engine is there.
  let engine: LiveViewEngine | null = null;

  const store = createPinStore({
    path: join(userData, 'liveview.json'),
    onPersistentFailure,
    now,
    log: log.child('pin'),
  });
  // The three callbacks are function declarations further down, so they can be passed before their
  // place in the text is reached.
  const pin = createOwnerPin({
    store,
    requireLockSecret,
    onAbuse: disableAfterAbuse,
    onChange: reevaluate,
    now,
    timers,
    log,
  });
  const history = createHistoryStore({
    path: join(userData, 'liveview-history.json'),
    onPersistentFailure,
    log: log.child('history'),
  });
  const permissions = createServicePermissions(deps, pin.isSet);
  const { policy, team, hubSupported } = createPolicySources(deps, pin);
  const notifier = createLiveViewNotifier({
    notifications,
    platform,
    // Asked at each notice, so a change of privacy applies from the next one.
    privacyActive: () => policy.global().privacyActive,
    showWindow,
    // Reads the engine when the button is pressed, because it is still null while the notifier is
    // being built.
    stop: (sid) => engine?.sessions.stop(sid),
    lang,
    now,
    log: log.child('notify'),
  });

  const switches = () => resolveLiveViewSettings(settings.get());
  const isActive = () => engine?.sessions.isActive() === true;
  // A notice or a history entry that throws is logged here and does not disturb the session that
  // reported it.
  const guarded = (effect: () => void) => attempt(effect, (err) => log.warn('efek Tampilan Langsung gagal', { err }));

  const effects: SessionEffects = {
    started: (info) => guarded(() => notifier.started(info)),
    ended: (...facts) => guarded(() => notifier.ended(...facts)),
    history: (entry) => guarded(() => history.add(entry)),
    changed: () => guarded(emit),
    // Wrong PINs given in a session arrive here, while those typed at this computer reach
    // disableAfterAbuse through onAbuse. The switch-off stands outside guarded, so it also happens
    // when the notice fails.
    pinLocked(isDisabled) {
      guarded(() => notifier.pinLocked(isDisabled));
      if (isDisabled) disableAfterAbuse();
    },
  };

  const load = loadOnce(() =>
    deps.loadEngine({
      sendHub: (frame) => neighbours.hub.sendLiveViewFrame(frame),
      policy,
      pin,
      team,
      effects,
    }),
  );
  /** Uses keep their order while the engine loads. */
  function withEngine(use: (loaded: LiveViewEngine) => void) {
    // The phase is looked at after loading, since stop may have come in the meantime. The catch
    // also logs what the use itself throws.
    load()
      .then((loaded) => {
        engine = loaded;
        if (phase === 'running') use(loaded);
      })
      .catch((err) => log.error('mesin Tampilan Langsung gagal dijalankan', { err }));
  }

  function status(): LiveViewStatus {
    const { inputPolicy, lanDirect, compat, newServicePermission } = resolveLiveViewSettingsV2(settings.get());
    // Taken once, so the null test and the conversion see the same value; a null given to Date
    // would read as 1970.
    const lockedUntil = pin.lockedUntil();
    return {
      available: true,
      ...switches(),
      pinSet: pin.isSet(),
      pinLockedUntil: lockedUntil === null ? null : new Date(lockedUntil).toISOString(),
      disabledReason: pin.isAbused() ? 'pin_abuse' : null,
      webControl: settings.get().webControl.enabled,
      hubSupported: hubSupported(),
      sessions: engine?.sessions.infos() ?? [],
      inputPolicy,
      lanDirect,
      compat,
      newServicePermission,
    };
  }

  // Built from status, so the hub and the application's windows are told the same values. The
  // codecs stay empty until the engine is loaded and has some to report.
  function inventory() {
    const { enabled, pinSet, pinLockedUntil, relayOnly, allowWhileLocked } = status();
    const codecs = engine?.sessions.caps() ?? [];
    return {
      liveView: {
        enabled,
        pin_set: pinSet,
        pin_locked_until: pinLockedUntil,
        relay_only: relayOnly,
        allow_while_locked: allowWhileLocked,
        codecs,
      },
      permissions: permissions.given(),
    };
  }

  /** The hub listens too, and sends its inventory at each event. */
  function emit() {
    if (phase !== 'running') return;
    const current = status();
    // Codecs and permissions are not part of the status but belong to the inventory. They are in
    // the key so that a change in them alone still reaches the hub.
    const key = JSON.stringify([current, engine?.sessions.caps() ?? [], permissions.given()]);
    if (key === lastKey) return;
    // Stored before emitting, so a listener that causes another emit with nothing changed ends at
    // the comparison above instead of looping.
    lastKey = key;
    changed.emit(current);
  }

  // Sessions go first, so that the status compared afterwards already shows what the check did to
  // them.
  function reevaluate() {
    engine?.sessions.reevaluate();
    emit();
  }

  // The switch is read again when the timer fires: turned off in the meantime, the engine is not
  // loaded for nothing. Codecs that are already known make the probe unnecessary.
  function scheduleProbe(delayMs: number) {
    probeTimer.set(
      delayMs,
      () => switches().enabled && withEngine(({ sessions, probe }) => sessions.caps().length === 0 && probe()),
    );
  }

  // A settings failure is caught here because this runs in the middle of a PIN check, whose
  // verdict must still reach its caller.
  function disableAfterAbuse() {
    log.warn('PIN Tampilan Langsung salah terlalu sering; fitur dimatikan lokal');
    attempt(
      () => settings.update({ liveView: { enabled: false } }),
      (err) => log.error('Tampilan Langsung gagal dimatikan setelah penyalahgunaan PIN', { err }),
    );
  }

  /** With an app lock, whoever finds this computer open must not be able to let themselves in from elsewhere. */
  async function requireLockSecret(secret: string | undefined): Promise<LiveViewResult> {
    if (!neighbours.lock.status().configured) return { ok: true };
    // Answered without calling unlock, so a missing secret is not tried as a wrong one.
    if (secret === undefined) return refusal('lock_secret_required');
    const answer = await neighbours.lock.unlock(secret);
    // The lock may have been removed between the status above and this answer; then there is
    // nothing left to prove.
    if (answer.ok || answer.reason === 'not_configured') return { ok: true };
    return answer.reason === 'throttled'
      ? { ok: false, reason: 'throttled', retryAt: answer.retryAt ?? null }
      : refusal('lock_secret_wrong');
  }

  // The refusals come before the PIN is touched, so no PIN is stored for a switch that cannot go
  // on. The pinSet read here is the state before ensure: false means this is the first time, and
  // only then are permissions seeded, ahead of the switch.
  async function switchOn(proof: { pin?: string; lockSecret?: string }): Promise<LiveViewResult> {
    const { signedIn, webControl, pinStoreOk, pinSet } = policy.global();
    if (!signedIn) return refusal('not_signed_in');
    if (!webControl) return refusal('web_control_disabled');
    if (!pinStoreOk) return refusal('unavailable');
    // Read before ensure, because a new PIN takes the mark of abuse away.
    const afterAbuse = pin.isAbused();
    const result = await pin.ensure(proof);
    if (!result.ok) return result;
    if (!pinSet) permissions.seedPermissions();
    settings.update({ liveView: { enabled: true } });
    log.info('Tampilan Langsung dinyalakan lokal', { firstTime: !pinSet, afterAbuse });
    scheduleProbe(PROBE_AFTER_SWITCH_MS);
    return result;
  }

  return Object.freeze({
    teamOwnerPin: { prove: pin.prove, matches: pin.matches },
    status,
    onChange: changed.on,
    inventory,
    appStatus: () => ({ enabled: switches().enabled, active: isActive() }),
    isActive,

    // Sessions and listeners hear of these changes from the settings and the registry, like of any other.
    async setEnabled(isWanted, proof) {
      // Without a proof this still succeeds when a PIN is set and not marked for abuse; otherwise
      // the answer is 'pin_required'. Turning off needs no proof.
      if (isWanted) return switchOn(proof ?? {});
      if (switches().enabled) {
        settings.update({ liveView: { enabled: false } });
        log.info('Tampilan Langsung dimatikan lokal');
      }
      return { ok: true };
    },
    async setOptions(options, lockSecret) {
      // Only the step from off to on asks for the lock's secret. A refusal returns before the
      // update, so the other options of the same call are not saved either.
      if (options.allowWhileLocked === true && !switches().allowWhileLocked) {
        const proof = await requireLockSecret(lockSecret);
        if (!proof.ok) return proof;
      }
      settings.update({ liveView: options });
      log.info('opsi Tampilan Langsung diubah', options);
      return { ok: true };
    },
    changePin: pin.change,
    resetPin: pin.reset,
    setServicePermission: permissions.set,
    setAllPermissions: permissions.setAll,

    // A frame may be the first use, so it loads the engine. The session calls below act only on an
    // engine that is already there.
    handleHubFrame: (frame) => withEngine(({ sessions }) => sessions.handleHubFrame(frame)),
    onDialog: (id, text) => engine?.sessions.onDialog(id, text),
    stopSession: async (sid) => engine?.sessions.stop(sid),
    pauseRemote: async (sid, isPaused) => engine?.sessions.pauseRemote(sid, isPaused),
    endAll: async (reason) => engine?.sessions.endAll(reason),
    history: history.list,
    clearHistory: async () => history.clear(),
    clearLocalData: async () => history.erase(),

    start() {
      if (phase !== 'new') return;
      // Set before the listeners are added and before pin.start, whose announcement runs through
      // reevaluate into emit and would be lost in phase 'new'.
      phase = 'running';
      const { lock, privacyScreen, account, hub, team: teamAccess } = neighbours;
      permissions.noteServices();
      // Everything registered is kept in ends, so that stop can drop it all at once. A runtime
      // change only rechecks the sessions, and a hub change only compares the status.
      ends.add(
        registry.onChange(permissions.noteServices),
        ...[settings, registry, lock, privacyScreen, account].map((source) => source.onChange(reevaluate)),
        views.onGatesChange(reevaluate),
        runtime.onChange(() => engine?.sessions.reevaluate()),
        hub.onChange(emit),
        teamAccess.onMemberAccessChange(reevaluate),
        deps.activations.register(LIVE_VIEW_TAG_PREFIX, ({ tag, actionIndex }) => notifier.activate(tag, actionIndex)),
      );
      if (switches().enabled) scheduleProbe(PROBE_AFTER_START_MS);
      log.info('modul Tampilan Langsung siap');
      // Sets the timer for a lock that is still running from stored counters, and sends out the
      // first status.
      pin.start();
    },

    async stop() {
      // Done while the phase is still 'running', since emit says nothing afterwards. The history
      // is flushed further down, after the sessions were told to end.
      engine?.sessions.endAll('app_quit');
      phase = 'stopped';
      ends.endAll();
      probeTimer.cancel();
      engine?.dispose();
      pin.stop();
      history.flush();
      changed.clear();
    },
  } satisfies LiveViewService);
}
