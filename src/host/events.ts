// How the host's objects raise events and ask questions. A listener that throws is reported and the others still run.

import type { Ask, Listen, ListenInOrder, Vetoes } from './api';
import { attempt } from './attempt';

export type ReportError = (error: unknown) => void;

export type EventSource<T> = { listen: Listen<T>; emit(event: T): void };

export function createEventSource<T = void>(report: ReportError): EventSource<T> & { listen: ListenInOrder<T> } {
  type Entry = { call: (event: T) => void };
  const entries: Entry[] = [];

  const remover = (entry: Entry) => () => {
    const index = entries.indexOf(entry);
    if (index >= 0) entries.splice(index, 1);
  };
  const listen = Object.assign(
    (call: (event: T) => void) => {
      const entry = { call };
      entries.push(entry);
      return remover(entry);
    },
    {
      first(call: (event: T) => void) {
        const entry = { call };
        entries.unshift(entry);
        return remover(entry);
      },
      listeners: () => entries.map((entry) => entry.call),
    },
  );
  return {
    listen,
    emit(event) {
      for (const entry of [...entries]) {
        if (!entries.includes(entry)) continue; // removed by an earlier listener
        attempt(() => entry.call(event), report);
      }
    },
  };
}

/** A question with one handler. `put` answers the safe value when there is none, or when it throws. */
export function createQuestion<Question, Answer>(safe: Answer, report: ReportError) {
  let handler: ((question: Question) => Answer) | null = null;
  const ask: Ask<Question, Answer> = (next) => {
    handler = next;
  };
  return {
    ask,
    hasHandler: () => handler !== null,
    put(question: Question): Answer {
      try {
        return handler ? handler(question) : safe;
      } catch (error) {
        report(error);
        return safe;
      }
    },
    /** For answers that may come later; a promise that fails counts as no answer. */
    async putSlowly(question: Question): Promise<Awaited<Answer>> {
      try {
        return await (handler ? handler(question) : safe);
      } catch (error) {
        report(error);
        return await safe;
      }
    },
  };
}

/** A question with many listeners, where one refusal is enough. A listener that throws refuses. */
export function createVetoes<Question extends object>(report: ReportError) {
  const listeners = new Set<{ call: (question: Question & { prevent(): void }) => void }>();
  const ask: Vetoes<Question> = (call) => {
    const entry = { call };
    listeners.add(entry);
    return () => {
      listeners.delete(entry);
    };
  };
  return {
    ask,
    isAllowed(question: Question): boolean {
      let isAllowed = true;
      const shown = { ...question, prevent: () => void (isAllowed = false) };
      for (const entry of [...listeners]) {
        try {
          entry.call(shown);
        } catch (error) {
          report(error);
          isAllowed = false;
        }
      }
      return isAllowed;
    },
  };
}
