// The DevTools protocol over a pipe: commands out, answers and events back, one stream for all targets.
import type { Readable, Writable } from 'node:stream';
import type { Unsubscribe } from '../../api';
import { attempt } from '../../attempt';
import { createEventSource, type ReportError } from '../../events';
import type { Target } from '../target';
import { createPipeReader } from './pipe-reader';
import type { Command, CommandAnswer, CommandParams, EventName, EventParams } from './protocol-words';

export type AttachedTarget = {
  sessionId: string;
  targetId: string;
  type: string;
  url: string;
  openerId?: string;
  isWaiting: boolean;
};
type Message = {
  id?: number;
  method?: string;
  params?: unknown;
  sessionId?: string;
  result?: unknown;
  error?: { message: string };
};
type Waiting = { method: string; resolve(result: unknown): void; reject(error: Error): void };

export class ProtocolError extends Error {
  override name = 'ProtocolError';
}

export class Protocol {
  readonly root: ProtocolTarget;
  readonly #out: Writable;
  readonly #report: ReportError;
  readonly #targets = new Map<string, ProtocolTarget>();
  readonly #closed;
  #isClosed = false;

  constructor({ out, back, report }: { out: Writable; back: Readable; report: ReportError }) {
    this.#out = out;
    this.#report = report;
    this.#closed = createEventSource(report);
    this.root = new ProtocolTarget({ id: 'browser', kind: 'browser', report, write: this.#write });
    out.on('error', () => this.#close()); // a pipe to a browser that has just ended
    const read = createPipeReader({
      onMessage: (text) => this.#deliver(JSON.parse(text) as Message),
      onTooLarge: (ends) => this.#dropMessage(ends),
    });
    back.on('data', read);
    back.on('error', () => this.#close());
    back.on('close', () => this.#close());
  }

  get isClosed() {
    return this.#isClosed;
  }

  onClosed(listener: () => void): Unsubscribe {
    return this.#closed.listen(listener);
  }

  /** Must be called in the event that tells of the session, so that none of its own events is missed. */
  adopt(sessionId: string, id: string, kind: Target['kind']): ProtocolTarget {
    const target = new ProtocolTarget({ id, kind, sessionId, report: this.#report, write: this.#write });
    this.#targets.set(sessionId, target);
    return target;
  }

  async attach(targetId: string, kind: Target['kind']): Promise<ProtocolTarget> {
    const options = { targetId, flatten: true };
    const { sessionId } = await this.root.send('Target.attachToTarget', options);
    return this.#targets.get(sessionId) ?? this.adopt(sessionId, targetId, kind);
  }

  /** Ends what `attach` began; the browser's page goes on. */
  detach({ sessionId }: ProtocolTarget): Promise<unknown> {
    return this.root.send('Target.detachFromTarget', { sessionId });
  }

  /** New targets below `parent`, each still waiting for its set-up. */
  onAttached(parent: Target, listener: (attached: AttachedTarget) => void): Unsubscribe {
    return parent.on('Target.attachedToTarget', (event) => {
      const { targetId, type, url, openerId } = event.targetInfo;
      listener({ sessionId: event.sessionId, targetId, type, url, openerId, isWaiting: event.waitingForDebugger });
    });
  }

  readonly #write = (message: object) => {
    if (!this.#isClosed) this.#out.write(`${JSON.stringify(message)}\0`);
  };

  /** An answer fails, so that nobody waits for it; an event is lost. */
  #dropMessage({ head, tail }: { head: string; tail: string }) {
    const [, id] = head.match(/^\{"id":(\d+)/) ?? [];
    const [, sessionId] = tail.match(/"sessionId":"(\w+)"\}$/) ?? [];
    if (id !== undefined) this.#deliver({ id: Number(id), sessionId, error: { message: 'the answer is too large' } });
    else this.#report(new ProtocolError(`${head.match(/^\{"method":"([\w.]+)"/)?.[1]}: the event is too large`));
  }

  #deliver(message: Message) {
    const target = message.sessionId === undefined ? this.root : this.#targets.get(message.sessionId);
    if (message.method === 'Target.detachedFromTarget') {
      const { sessionId } = message.params as { sessionId: string };
      const gone = this.#targets.get(sessionId);
      this.#targets.delete(sessionId);
      gone?.end();
    }
    target?.deliver(message);
  }

  #close() {
    if (this.#isClosed) return;
    this.#isClosed = true;
    for (const target of [...this.#targets.values(), this.root]) target.end();
    this.#targets.clear();
    this.#closed.emit();
  }
}

type ProtocolTargetDeps = {
  id: string;
  kind: Target['kind'];
  sessionId?: string;
  report: ReportError;
  write: (message: object) => void;
};

let lastCommand = 0;

export class ProtocolTarget implements Target {
  readonly id: string;
  readonly kind: Target['kind'];
  readonly sessionId: string | undefined;
  readonly #deps: ProtocolTargetDeps;
  readonly #waiting = new Map<number, Waiting>();
  readonly #listeners = new Map<string, Array<(params: never) => void>>();
  readonly #gone;
  readonly #all;
  #isGone = false;

  constructor(deps: ProtocolTargetDeps) {
    this.id = deps.id;
    this.kind = deps.kind;
    this.sessionId = deps.sessionId;
    this.#deps = deps;
    this.#gone = createEventSource(deps.report);
    this.#all = createEventSource<{ method: string; params: unknown }>(deps.report);
  }

  get isGone() {
    return this.#isGone;
  }

  send<Name extends Command>(method: Name, ...[params]: CommandParams<Name>) {
    return this.sendUnchecked(method, params) as Promise<CommandAnswer<Name>>;
  }

  /** For those who pass on the commands of others. */
  sendUnchecked(method: string, params: object = {}): Promise<unknown> {
    const answer = new Promise((resolve, reject) => {
      if (this.#isGone) return reject(new ProtocolError(`${method}: the target is gone`));
      const id = ++lastCommand;
      this.#waiting.set(id, { method, resolve, reject });
      return this.#deps.write({ id, method, params, sessionId: this.sessionId });
    });
    answer.catch(() => {}); // nobody has to wait for a command
    return answer;
  }

  on<Name extends EventName>(method: Name, listener: (params: EventParams<Name>) => void): Unsubscribe {
    const known = this.#listeners.get(method) ?? [];
    this.#listeners.set(method, [...known, listener]);
    return () => {
      const present = this.#listeners.get(method) ?? [];
      this.#listeners.set(
        method,
        present.filter((other) => other !== listener),
      );
    };
  }

  /** Every event of this target, for those who pass them on. */
  onEvent(listener: (method: string, params: unknown) => void): Unsubscribe {
    return this.#all.listen(({ method, params }) => listener(method, params));
  }

  onGone(listener: () => void): Unsubscribe {
    return this.#gone.listen(listener);
  }

  deliver({ id, method, params, result, error }: Message) {
    if (id !== undefined) {
      const waiting = this.#waiting.get(id);
      this.#waiting.delete(id);
      if (error) waiting?.reject(new ProtocolError(`${waiting.method}: ${error.message}`));
      else waiting?.resolve(result);
      return;
    }
    for (const listener of this.#listeners.get(method ?? '') ?? []) {
      attempt(() => listener(params as never), this.#deps.report);
    }
    this.#all.emit({ method: method ?? '', params });
  }

  end() {
    if (this.#isGone) return;
    this.#isGone = true;
    for (const { method, reject } of this.#waiting.values()) reject(new ProtocolError(`${method}: the target is gone`));
    this.#waiting.clear();
    this.#gone.emit();
  }
}
