// Clicks on notifications that Windows hands over, perhaps after the application was closed and started again. The
// notification's tag says which feature it belongs to; a click that nobody claims yet waits until its feature starts.
import type { Unsubscribe } from '../../../shared/base/event';
import { isRecord } from '../../../shared/base/identifiers';
import type { Logger } from '../../base/logging/log';
import type { Timers } from '../../base/timing/timers';

const MAX_ARGUMENT_CHARS = 2_048;
const MAX_BUTTON = 15;
const MAX_WAITING = 8;
const MAX_WAIT_MS = 60_000;
const TAG = /^[A-Za-z0-9][\w.-]{0,127}$/;
const TYPE = /^[a-z]{1,16}$/;
const PREFIX = /^[a-z][a-z0-9-]{1,31}$/;
/** Its tags tell who wrote to whom, so no log names them. */
const SECRET_PREFIX = 'hv-chat-';

export type Activation = {
  readonly type: string;
  readonly tag: string;
  /** Of the pressed button. */
  readonly actionIndex: number | null;
};
export type ActivationHandler = (activation: Activation) => void;

/** Null when nobody can tell which notification it was. */
export function parseActivation(details: unknown): Activation | null {
  if (!isRecord(details)) return null;
  const { arguments: given, type: ownType, actionIndex } = details;
  const query = new URLSearchParams(typeof given === 'string' ? given.slice(0, MAX_ARGUMENT_CHARS) : '');
  const tag = query.get('tag') ?? '';
  if (!TAG.test(tag)) return null;
  const named = (typeof ownType === 'string' && ownType) || query.get('type') || 'click';
  const type = TYPE.test(named) ? named : 'click';
  const index = typeof actionIndex === 'number' ? actionIndex : Number(query.get('action') ?? Number.NaN);
  const isButton = type === 'action' && Number.isInteger(index) && index >= 0 && index <= MAX_BUTTON;
  return Object.freeze({ type, tag, actionIndex: isButton ? index : null });
}

export type OsActivationRouterDeps = {
  log: Logger;
  timers: Pick<Timers, 'monotonicMs'>;
  showWindow: () => void;
};
export type OsActivationRouter = ReturnType<typeof createOsActivationRouter>;

export function createOsActivationRouter({ log, timers, showWindow }: OsActivationRouterDeps) {
  const handlers = new Map<string, ActivationHandler>();
  let waiting: ReadonlyArray<{ activation: Activation; at: number }> = [];
  const stillWaiting = () => waiting.filter(({ at }) => timers.monotonicMs() - at <= MAX_WAIT_MS);

  function findHandler(tag: string): ActivationHandler | undefined {
    const prefixes = [...handlers.keys()].filter((prefix) => tag.startsWith(prefix));
    const longest = prefixes.sort((one, other) => other.length - one.length)[0];
    return longest === undefined ? undefined : handlers.get(longest);
  }

  function deliver(handler: ActivationHandler, activation: Activation) {
    try {
      handler(activation);
    } catch (err) {
      log.warn('penangan aktivasi notifikasi melempar error', { tag: loggedTag(activation), err });
      showWindow();
    }
  }

  return Object.freeze({
    /** For the tags that begin with `prefix`; also for those that came before. */
    register(prefix: string, handler: ActivationHandler): Unsubscribe {
      if (!PREFIX.test(prefix)) throw new Error(`"${prefix}" cannot begin the tags of a feature`);
      if (handlers.has(prefix)) throw new Error(`somebody already handles "${prefix}"`);
      handlers.set(prefix, handler);
      const candidates = stillWaiting();
      const isOwn = ({ activation }: { activation: Activation }) => activation.tag.startsWith(prefix);
      waiting = candidates.filter((entry) => !isOwn(entry));
      for (const { activation } of candidates.filter(isOwn)) deliver(handler, activation);
      return () => {
        if (handlers.get(prefix) === handler) handlers.delete(prefix);
      };
    },

    dispatch(details: unknown) {
      const activation = parseActivation(details);
      if (!activation) {
        log.debug('aktivasi notifikasi tidak terbaca; jendela ditampilkan');
        showWindow();
        return;
      }
      log.info('aktivasi notifikasi', { ...activation, tag: loggedTag(activation) });
      const handler = findHandler(activation.tag);
      if (handler) {
        deliver(handler, activation);
        return;
      }
      showWindow();
      waiting = [...stillWaiting(), { activation, at: timers.monotonicMs() }].slice(-MAX_WAITING);
    },
  });
}

const loggedTag = ({ tag }: Activation) => (tag.startsWith(SECRET_PREFIX) ? `${SECRET_PREFIX}*` : tag);
