// The one door for every end and restart of the application. A feature with unfinished work can ask the user first.
//
// Quits that the application starts itself come through `quitThrough`. Those from outside, such as a menu or the
// desktop, arrive as an event: `guard` then holds them until the user has decided.
import type { App, QuitRequest } from '../../../host/api';

export type QuitKind = 'quit' | 'restart';
export type QuitQuestion = {
  /** False: nothing is unfinished, so nobody has to be asked. */
  isNeeded(): boolean;
  /** False: the user wants to wait. */
  ask(kind: QuitKind): Promise<boolean>;
  /** It is worth waiting: some of the work will finish by itself. */
  isWorking?(): boolean;
};
export type QuitOptions = {
  kind?: QuitKind;
  /** What must be ready when the process ends, such as a restart. */
  prepare?: () => void;
  /** The user wants to wait. */
  onWait?: () => void;
};
export type QuitGate = ReturnType<typeof createQuitGate>;

export function createQuitGate({ app }: { app: Pick<App, 'quit'> }) {
  const held = new WeakSet<QuitRequest>();
  const questions: QuitQuestion[] = [];
  let asking: Promise<boolean> | null = null;
  let isDecided = false;
  let isEnding = false;
  let isSystemEnding = false;

  // A question that breaks never keeps the application from ending.
  function isTrue(read: () => boolean): boolean {
    try {
      return read();
    } catch {
      return false;
    }
  }

  const isNeeded = () => questions.some((question) => isTrue(question.isNeeded));

  async function askAll(kind: QuitKind): Promise<boolean> {
    for (const question of questions) {
      if (isTrue(question.isNeeded) && !(await question.ask(kind).catch(() => true))) return false;
    }
    return true;
  }

  /** Any number of quits share the questions. */
  function mayQuit(kind: QuitKind): Promise<boolean> {
    if (isSystemEnding || isDecided || (!asking && !isNeeded())) return Promise.resolve(true);
    asking ??= Promise.resolve()
      .then(() => askAll(kind))
      .finally(() => {
        asking = null;
      });
    return asking;
  }

  function quitNow(prepare?: () => void) {
    isDecided = true;
    prepare?.();
    app.quit();
  }

  return Object.freeze({
    /** They are asked one after the other. */
    addQuestion(question: QuitQuestion) {
      questions.push(question);
    },
    isWorking: () => questions.some((question) => isTrue(() => question.isWorking?.() ?? false)),
    mayQuit,
    quitNow,
    quitThrough(options: QuitOptions = {}): void {
      void mayQuit(options.kind ?? 'quit').then((isAllowed) => {
        if (isAllowed) quitNow(options.prepare);
        else options.onWait?.();
      });
    },

    /** The application is going to end; for an update that can still be taken back. */
    markQuitting() {
      isDecided = true;
    },
    unmarkQuitting() {
      isDecided = isEnding;
    },
    isQuitting: () => isDecided,
    /** The end has begun, and nothing takes it back. */
    noteEnding() {
      isDecided = true;
      isEnding = true;
    },
    isShuttingDown: () => isEnding,
    /** The user's session ends, or the system wants this process to: nobody is asked, and nothing starts again. */
    noteSystemEnding() {
      isSystemEnding = true;
    },
    isSystemEnding: () => isSystemEnding,

    /** The first listener of the host's quit event. */
    guard(request: QuitRequest): void {
      if (isDecided || isSystemEnding || (!asking && !isNeeded())) return;
      held.add(request);
      request.prevent();
      void mayQuit('quit').then((isAllowed) => {
        if (isAllowed) quitNow();
      });
    },
    /** The user is being asked about this quit: everybody else leaves it alone. */
    isHeld: (request: QuitRequest) => held.has(request),
  });
}
