// Gives the hub's commands their road to the services' pages. The link to the hub starts and stops their dispatcher.
import { randomUUID } from 'node:crypto';
import { join } from 'node:path';
import { attemptAll } from '../../../shared/base/attempt';
import { createEndings } from '../../../shared/base/endings';
import { loadOnce } from '../../../shared/base/load-once';
import { createDraftSafe } from '../../assistant/automation/composer/draft-safe';
import { createPageDriver } from '../../assistant/automation/page-driver';
import { CommandJournal } from '../../assistant/commands/dispatcher/command-journal';
import { createDispatcher } from '../../assistant/commands/dispatcher/dispatcher';
import type { DispatcherDeps } from '../../assistant/commands/dispatcher/dispatcher-deps';
import { capabilitiesOf, DEFAULT_ADAPTERS } from '../../assistant/commands/executor/adapters';
import { createLeftDrafts } from '../../assistant/commands/left-drafts';
import { createTimerSlot } from '../../base/timing/timer-slot';
import type { DispatcherPorts, RemoteCommands } from '../../online/hub/remote-commands';
import { createSealedFile } from '../../services/sessions/sealed-file';
import type { Feature, FeatureDeps } from './feature';

/** The services load first. */
const RETURN_DRAFTS_AFTER_MS = 5_000;

/**
 * The hub calls `createDispatcher` from the service made here. The dispatcher passes each command
 * to `executor`, which loads the real executor and lets it drive the service's page. Drafts go
 * into `draftSafe`, and those left behind go through `leftDrafts` back to the executor.
 */
export function wireCommands(deps: FeatureDeps): Feature<RemoteCommands> {
  const { host, overrides, userData, core, features, mainWindow, lang, now, timers, log } = deps;
  const { registry, runtime, views } = core;
  const sendGuard = () => features.sendGuard;

  const draftSafe = createDraftSafe({
    file: createSealedFile({ path: join(userData, 'drafts-under-way.bin'), secrets: host.secrets }),
    now,
    log: log.child('automation'),
  });
  const leftDrafts = createLeftDrafts({
    runtime,
    // The executor reports left drafts to `leftDrafts`, which needs the executor to return them.
    // Loading it inside this function, at the moment of use, breaks the circle.
    giveBack: async (draft) => (await loadExecutor()).returnDraft(draft),
    timers,
  });
  const endings = createEndings();
  const returning = createTimerSlot(timers);

  // The executor's module is imported when the first command or the first returned draft needs it,
  // so a run without either does not load it here. Capabilities are answered without it.
  const loadExecutor = loadOnce(async () => {
    const { createCommandExecutor } = await import('../../assistant/commands/executor/executor');
    return createCommandExecutor({
      registry,
      runtime,
      views,
      // An override for the service's type goes before the service's own address.
      homeUrl: (service) => overrides.serviceUrls.get(service.type) ?? service.url,
      adapters: DEFAULT_ADAPTERS,
      createDriver: (page, id) =>
        createPageDriver(page, {
          // The keyboard is never taken from somebody who is working in the window.
          canStealFocus: () => mainWindow()?.window()?.isFocused === false && registry.get(id) !== undefined,
          focusedPage: host.app.focusedPage,
          restoreFocus: views.restoreFocus,
          // Read at the moment of use, so that making the commands does not also make the calls.
          isInCall: () => features.calls.isTalking(id),
        }),
      sendGuard,
      sentBy: () => features.team.sentBy ?? null,
      draftSafe,
      onDraftLeft: leftDrafts.add,
      lang,
      now,
      timers,
      log: log.child('automation'),
    });
  });
  const executor: DispatcherDeps['executor'] = {
    capabilities: (serviceType) => capabilitiesOf(serviceType, DEFAULT_ADAPTERS),
    execute: async (request, signal) => (await loadExecutor()).execute(request, signal),
  };

  let journal: CommandJournal | null = null;
  function openJournal() {
    // Opened once and then kept, so a dispatcher made later in the same run goes on with the same
    // journal. Wiping opens it too if need be, so that a journal from an earlier run is erased
    // even when this run never had a dispatcher.
    journal ??= new CommandJournal({ path: join(userData, 'hub/journal.json'), now, log: log.child('journal') });
    return journal;
  }
  // Each dispatcher gets a session id of its own, but shares the journal and the executor with
  // those before it.
  const openDispatcher = (ports: DispatcherPorts) =>
    createDispatcher({
      ports,
      journal: openJournal(),
      activity: features.activity,
      executor,
      registry,
      sendGuard,
      team: () => features.team,
      sessionId: randomUUID(),
      lang,
      now,
      timers,
      log: log.child('dispatcher'),
    });

  return {
    service: { capabilities: executor.capabilities, createDispatcher: openDispatcher },
    start() {
      // Comes before the list is read, so that drafts of services removed in the meantime are not
      // scheduled for return.
      forgetRemoved();
      const left = draftSafe.list(); // before this run adds its own
      // `left` is fixed now and handed over five seconds later. A stop within that time cancels
      // the timer through `returning.cancel`.
      if (left.length > 0) returning.set(RETURN_DRAFTS_AFTER_MS, () => left.forEach(leftDrafts.add));
      // `leftDrafts.start()` runs at once; what it returns is kept as the ending that `stop`
      // calls.
      endings.add(registry.onChange(forgetRemoved), returning.cancel, leftDrafts.start());
    },
    stop: endings.endAll,
    // The journal holds what was read for an assistant that has not heard it yet.
    clearLocalData: () => attemptAll([leftDrafts.clear, draftSafe.erase, () => openJournal().erase()]),
  };

  /** A damaged list of services must not cost a draft. */
  function forgetRemoved() {
    if (registry.loadedCleanly()) draftSafe.forgetRemoved((id) => registry.get(id) !== undefined);
  }
}
