// The first script's side of the guards in the page's own world.
import { GUARD_EVENTS, GUARDS_STARTED } from '../page-world/guard-events';

type GuardEvent = keyof typeof GUARD_EVENTS;
export type Guards = {
  /** What the guards tell comes from the page: check it. */
  hear(event: GuardEvent, listener: (detail: unknown) => void): void;
  /** The guard goes on only after the answer; a failure means no. */
  answer(event: GuardEvent, decide: (detail: unknown) => boolean): void;
  tell(event: GuardEvent, detail: unknown): void;
};

const meetingPoint = performance;

/** Calls back when the guards start: in this turn or the next, before any of the page's code. */
export function whenGuardsStart(follow: (guards: Guards) => void) {
  const meet = (started: Event) => {
    const secret = String((started as CustomEvent).detail);
    const listen = (event: GuardEvent, listener: (event: CustomEvent) => void) =>
      meetingPoint.addEventListener(secret + GUARD_EVENTS[event], listener as (event: Event) => void);
    follow({
      hear: (event, listener) => listen(event, ({ detail }) => listener(detail)),
      answer(event, decide) {
        listen(event, (question) => {
          if (decide(question.detail)) question.preventDefault();
        });
      },
      tell: (event, detail) =>
        void meetingPoint.dispatchEvent(new CustomEvent(secret + GUARD_EVENTS[event], { detail })),
    });
  };
  meetingPoint.addEventListener(GUARDS_STARTED, meet, { once: true });
}
