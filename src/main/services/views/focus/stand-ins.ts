// While the page of a service cannot take keys, a field of the window's own page stands in for it. This brings over what
// was typed there: once the page is back, and the person pauses.
import type { Page } from '../../../../host/api';
import type { WriteAnswer } from '../../../../shared/bridge/requests/services';
import { createTimerSlot } from '../../../base/timing/timer-slot';
import type { ViewEntry } from '../service-view';
import { comesOnScreen, isShown, livingView, ownerOf, type Stage } from '../stage';
import type { ViewsDeps } from '../views-deps';
import { writeInto } from './write-into';

export type StandIns = ReturnType<typeof createStandIns>;
export type StandInsDeps = {
  application: Pick<ViewsDeps, 'timers' | 'now' | 'askStandIn' | 'onUserInput'>;
  stage: Stage;
};

/** In the middle of a word an input method would write it twice, and the Enter key would send half a sentence. */
const PAUSE_MS = 700;
/** Whoever never pauses gets the page back all the same. */
const LONGEST_WAIT_MS = 3_000;
/** Whoever clicks so soon after a page has gone has not seen that yet. */
const SIGHT_MS = 400;
/** The window's page may be busy; what it has comes late then, but whole. */
const ANSWER_LIMIT_MS = 2_500;

/** What a page showed when somebody began to write in its stead. Its address is null before it has loaded. */
type Place = Readonly<{ address: string | null; strays: number }>;

export function createStandIns({ application, stage }: StandInsDeps) {
  const { timers, now, askStandIn } = application;
  /** Services for which the field may hold text. */
  const begun = new Map<string, Place>();
  /** How often their pages were led to something else, such as another chat. */
  const strays = new Map<string, number>();
  /** What their pages showed when automation began to work there: that is where it brings them back to. */
  const lentAt = new Map<string, Place>();
  const pause = createTimerSlot(timers);
  const longestWait = createTimerSlot(timers);
  let handedOver: Promise<void> = Promise.resolve();
  let noteAnswer = (_id: string) => {};

  function findPlace(id: string): Place {
    const view = livingView(stage, id);
    return { address: view?.load.everLoaded ? view.page.url : null, strays: strays.get(id) ?? 0 };
  }

  function noteAstray(id: string) {
    strays.set(id, (strays.get(id) ?? 0) + 1);
  }

  function begin(id: string) {
    if (begun.has(id)) return;
    const isLent = Boolean(livingView(stage, id)?.automation);
    begun.set(id, (isLent && lentAt.get(id)) || findPlace(id));
  }

  function findService(page: Page): string | null {
    const owner = ownerOf(stage, page);
    return owner?.kind === 'view' && begun.has(owner.view.id) ? owner.view.id : null;
  }

  /** "written": it may go there now. */
  function decideAnswer({ id, page, automation }: ViewEntry, begunAt: Place): WriteAnswer {
    if (!page.isFocused || automation !== null) return 'later';
    const place = findPlace(id);
    const isSame = begunAt.strays === place.strays && (begunAt.address ?? place.address) === place.address;
    return isSame ? 'written' : 'left';
  }

  function letPageCome() {
    pause.cancel();
    longestWait.cancel();
    stage.inOneGo(() => {
      stage.change({ writingFor: null });
      stage.recheck(); // it may be back already, so that nobody else would ask again
    });
  }

  const isPageThere = (id: string) => {
    const view = livingView(stage, id);
    return view !== null && comesOnScreen({ ...stage, writingFor: null }, view);
  };

  stage.changed.on(() => {
    const id = stage.writingFor;
    if (id !== null && !longestWait.isSet() && isPageThere(id)) longestWait.set(LONGEST_WAIT_MS, letPageCome);
  });
  // Its page is still there, and knows where it is.
  stage.closing.on(({ id }) => id === stage.activeId && begin(id));

  return Object.freeze({
    /** The window's own page has the keyboard while the service is in front. */
    begin,
    forget(id: string) {
      begun.delete(id);
      strays.delete(id);
      lentAt.delete(id);
    },
    /** Something may have been typed in the stead of this page. */
    isNeeded: (page: Page) => findService(page) !== null,
    /** The person types there: they use the service, and its page waits until they pause. */
    noteWriting(id: string) {
      application.onUserInput();
      const view = livingView(stage, id);
      if (view) {
        view.input.gestureAt = now();
        view.input.localAt = now();
        view.lastUse.touch('key');
      }
      begin(id);
      const isThere = isPageThere(id) || (view !== null && isShown(stage, view)); // also while it is being left
      if (stage.writingFor !== id && isThere) return stage.recheck(); // told late: it follows the rest
      stage.change({ writingFor: id });
      pause.set(PAUSE_MS, letPageCome);
    },
    /** Whatever was begun for the chat that was open there must not go into another one. */
    noteAstray,
    /** Automation is about to work there. */
    noteLoan: (id: string) => void lentAt.set(id, findPlace(id)),
    /** The person clicks in the page, which may open another chat there before it has the text. */
    noteClick(page: Page) {
      const owner = ownerOf(stage, page);
      if (owner?.kind === 'view') noteAstray(owner.view.id);
    },
    /** The person clicks in the window's own page, perhaps on a chat that was there until automation took its page. */
    noteWindowClick() {
      const view = livingView(stage, stage.activeId);
      if (view?.automation && now() - Date.parse(view.automation.since) < SIGHT_MS) noteAstray(view.id);
    },
    /** The window's page has lost the keyboard, so that nothing more is added to what it holds; what follows still waits. */
    handOver(page: Page): Promise<void> {
      const id = findService(page);
      if (id === null) return handedOver;
      handedOver = new Promise((done) => {
        const cancel = timers.after(ANSWER_LIMIT_MS, done);
        noteAnswer = (answered) => {
          if (answered !== id) return; // of the service that was in front before
          cancel();
          done();
        };
      });
      askStandIn(id);
      return handedOver;
    },
    /** What was typed, as the window's page has it. */
    async write(id: string, text: string): Promise<WriteAnswer> {
      const view = livingView(stage, id);
      const place = begun.get(id) ?? findPlace(id);
      begun.delete(id); // what is typed from now on is begun anew
      let answer: WriteAnswer = text === '' ? 'written' : 'later';
      if (view?.page.isFocused && text !== '') {
        view.input.gestureAt = now(); // the next command waits for a pause
        answer = await writeInto(view.page, text, () => decideAnswer(view, place));
      }
      if (answer === 'later') {
        begun.set(id, place);
        pause.set(PAUSE_MS, letPageCome);
      }
      noteAnswer(id);
      return answer;
    },
  });
}
