// One value that the core owns: read when a screen first needs it, then kept current by what the core pushes.
import { useEffect } from 'react';
import { attemptAsync } from '../../../shared/base/attempt';
import type { Answer, EventWith, ReadChannel } from '../../../shared/bridge/message-types';
import type { EventChannel } from '../../../shared/bridge/ui-messages';
import { getBridge } from '../bridge/bridge';
import { cleanErrorText } from '../bridge/error-text';
import { createUiStore, type UiStore } from '../store/ui-store';

export type LiveState<Value> = {
  /** Once there is a value, it stays "ready": a failed refresh only fills `error`. */
  status: 'idle' | 'loading' | 'ready' | 'error';
  data: Value | null;
  error: string | null;
};

export type LiveSource<Value> = {
  load: () => Promise<Value>;
  subscribe: (push: (value: Value) => void) => void;
};

export function createLiveResource<Value>({ load, subscribe }: LiveSource<Value>) {
  const store: UiStore<LiveState<Value>> = createUiStore({ status: 'idle', data: null, error: null });
  let isFollowing = false;
  let version = 0; // rises with every value that did not come from a load

  function set(data: Value) {
    version++;
    store.setState({ status: 'ready', data, error: null });
  }

  async function refresh() {
    const before = version;
    if (store.getState().data === null) store.setState({ status: 'loading', error: null });
    try {
      const data = await load();
      if (version === before) store.setState({ status: 'ready', data, error: null });
    } catch (error) {
      if (version !== before) return; // a newer value has come meanwhile
      const status = store.getState().data === null ? 'error' : 'ready';
      store.setState({ status, error: cleanErrorText(error) || 'error' });
    }
  }

  function ensure() {
    if (isFollowing) return;
    isFollowing = true;
    try {
      subscribe(set);
    } catch {
      // Without pushes the loaded value still serves.
    }
    void refresh();
  }

  return Object.freeze({
    store,
    ensure,
    refresh,
    get: store.getState,
    set,
    update: (change: (data: Value | null) => Value) => set(change(store.getState().data)),
    use<Slice>(selector: (state: LiveState<Value>) => Slice): Slice {
      useEffect(ensure, []);
      return store(selector);
    },
  });
}

/** The usual case: one request reads the value, and one event brings each new one. `parse` may check both. */
export const createCoreResource = <Request extends ReadChannel, Value = Answer<Request>>(
  request: Request,
  event: EventWith<Answer<Request>>,
  parse: (raw: Answer<Request>) => Value = (raw) => raw as Value,
) =>
  createLiveResource<Value>({
    load: async () => parse((await getBridge().invoke<ReadChannel>(request)) as Answer<Request>),
    subscribe: (push) => getBridge().on<EventChannel>(event, (raw) => push(parse(raw as Answer<Request>))),
  });

/** After each value the page rests for so many times as long as that took. */
const REST = 4;

/**
 * For a value that can be large and change all the time. The event only says that there is a newer one, and the page asks
 * for it at its own pace: values never queue up, and most of the page's time is left for the person.
 */
export function createAskedResource<Request extends ReadChannel, Value>(
  request: Request,
  event: EventWith<void>,
  parse: (raw: Answer<Request>) => Value,
) {
  const load = async () => parse((await getBridge().invoke<ReadChannel>(request)) as Answer<Request>);
  function subscribe(push: (value: Value) => void) {
    let isStale = false;
    let isAsking = false;
    getBridge().on<EventChannel>(event, async () => {
      isStale = true;
      if (isAsking) return;
      isAsking = true;
      while (isStale) {
        isStale = false;
        const startMs = performance.now();
        await attemptAsync(async () => push(await load()), ignoreFailure);
        await new Promise((resolve) => setTimeout(resolve, (performance.now() - startMs) * REST));
      }
      isAsking = false;
    });
  }
  return createLiveResource<Value>({ load, subscribe });
}

const ignoreFailure = () => {}; // the next change asks again
