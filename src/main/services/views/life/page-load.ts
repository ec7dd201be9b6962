// How far the page of a service is. `resolveNextLoad` alone says what follows on what, and the service's status and error
// are read from the answer.
import type { ServiceLoadError, ServiceRuntimeState } from '../../../../shared/services/runtime-state';

export type LoadStep =
  /** The features are being set up; no address was asked for yet. */
  | 'new'
  /** There is nothing to see yet. */
  | 'loading'
  /** A document is there to see, and it or the next one is still loading. */
  | 'painted'
  | 'ready'
  /** The browser could not load it. */
  | 'failed'
  /** Its process ended. It loads again in a moment. */
  | 'crashed'
  /** Its process ended, and it stays so until somebody wants the page, or for a long while. */
  | 'given_up';

export type LoadState = Readonly<{
  step: LoadStep;
  /** It was ready once. */
  everLoaded: boolean;
  /** One that is marked `retrying` stays on screen until the load after it is through. */
  error: ServiceLoadError | null;
}>;

export type LoadEvent =
  /** The first address is asked for. */
  | 'asked'
  /** The page goes to another document. */
  | 'started'
  | 'painted'
  | 'finished'
  /** Nothing more comes, maybe because the page stays where it was. */
  | 'stopped'
  | 'crashed'
  /** The error is about to be tried again. */
  | 'retried'
  /** A crashed page is told to load again. */
  | 'restarted'
  /** The service has left the network route that its error tells of. */
  | 'route_left'
  | 'responsive'
  | { readonly type: 'failed' | 'given_up' | 'unresponsive'; readonly error: ServiceLoadError };

/** There is nothing to see yet, but there will be. */
export const isComing = ({ step }: LoadState) => step === 'new' || step === 'loading';
/** There is something to see. */
export const isPainted = ({ step }: LoadState) => step === 'painted' || step === 'ready';
/** The service's own document is there and works, also while the next one is on its way. */
export const isUsable = ({ step, everLoaded }: LoadState) => step === 'ready' || (step === 'painted' && everLoaded);
export const isHung = ({ error }: LoadState) => error?.kind === 'unresponsive';

const keptError = ({ error }: LoadState) => (error?.retrying ? error : null);

export function resolveNextLoad(load: LoadState, event: LoadEvent): LoadState {
  const { step, everLoaded, error } = load;
  // Whatever happens to the empty page: nothing may be asked for before the features are ready.
  if (step === 'new' && event !== 'route_left') return event === 'asked' ? { ...load, step: 'loading' } : load;
  if (typeof event === 'object') {
    if (event.type !== 'unresponsive') return { ...load, step: event.type, error: event.error };
    return error && !isHung(load) ? load : { ...load, error: event.error };
  }
  switch (event) {
    case 'asked':
      return load;
    case 'started':
      return { ...load, step: isPainted(load) ? 'painted' : 'loading', error: keptError(load) };
    case 'painted':
      return step === 'loading' ? { ...load, step: 'painted' } : load;
    case 'finished': // a failed load may report its end too
      return step === 'failed' ? load : { step: 'ready', everLoaded: true, error: null };
    case 'stopped':
      if (step !== 'painted' || !everLoaded) return load;
      return { ...load, step: 'ready', error: isHung(load) ? error : null };
    case 'crashed':
      return { ...load, step: 'crashed', error: null };
    case 'retried':
      return error ? { ...load, error: { ...error, retrying: true } } : load;
    case 'restarted':
      return { ...load, step: 'loading', error: null };
    case 'route_left':
      if (keptError(load)?.kind !== 'proxy') return load;
      return { ...load, step: step === 'failed' ? 'loading' : step, error: null };
    case 'responsive':
      return isHung(load) ? { ...load, error: null } : load;
  }
}

/** What the service shows. A page that only hangs keeps its status. */
export const statusOf = (load: LoadState): Pick<ServiceRuntimeState, 'status' | 'error'> => ({
  status: load.error && !isHung(load) ? 'error' : load.step === 'ready' ? 'ready' : 'loading',
  error: load.error,
});

export type PageLoad = LoadState & { readonly note: (event: LoadEvent) => void };

/** `error`: of the view before this one, which is shown until the page is there. */
export function createPageLoad(error: ServiceLoadError | null, onChange: (last: LoadState) => void): PageLoad {
  let state: LoadState = { step: 'new', everLoaded: false, error: error && { ...error, retrying: true } };
  return Object.freeze({
    get step() {
      return state.step;
    },
    get everLoaded() {
      return state.everLoaded;
    },
    get error() {
      return state.error;
    },
    note(event: LoadEvent) {
      const last = state;
      state = resolveNextLoad(last, event);
      if (state !== last) onChange(last);
    },
  });
}
