// The browser's functions as they were before the page's code ran. Pages replace what they like, also what language
// features use behind the scenes (`call`, iterators, setters on Object.prototype). So the guards call only what is kept
// here, and the records that they give to the browser have no prototype.
export const { apply, defineProperty, getOwnPropertyDescriptor } = Reflect;
export const NativeEvent = Event;
export const toText = String;
export const setTimer: (run: () => void, afterMs: number) => void = setTimeout.bind(window);
const NativeCustomEvent = CustomEvent;
const NativeProxy = Proxy;
const { addEventListener, dispatchEvent } = EventTarget.prototype;
const detailOf = getterOf(CustomEvent.prototype, 'detail');
const meetingPoint = performance;

type Call = (native: (...args: never[]) => unknown, receiver: unknown, args: readonly unknown[]) => unknown;

/** Reads a property of the browser's objects that the page may have given another getter since. */
export function getterOf(owner: object, name: string): (receiver: unknown) => unknown {
  const getter = getOwnPropertyDescriptor(owner, name)?.get;
  return (receiver) => getter && apply(getter, receiver, []);
}

export const dispatch = (target: EventTarget, event: Event): boolean => apply(dispatchEvent, target, [event]);
export const listen = (target: EventTarget, name: string, listener: (event: Event) => void, isCapturing = false) =>
  apply(addEventListener, target, [name, listener, isCapturing]);

/** Answers whether the first script has cancelled the event, which means yes. */
export function tellFirstScript(name: string, detail?: unknown): boolean {
  const options: object = { __proto__: null, cancelable: true, detail };
  return !dispatch(meetingPoint, new NativeCustomEvent(name, options));
}
export function hearFirstScript(name: string, listener: (detail: unknown) => void) {
  listen(meetingPoint, name, (event) => listener(detailOf(event)));
}

/** Passes for the browser's own: nobody reads its source. */
export const disguise = <T extends object>(target: T, traps: ProxyHandler<T>): T =>
  new NativeProxy(target, { __proto__: null, ...traps } as object);

/** From now on `call` answers. Nothing happens where the browser has no such function. */
export function replaceMethod(owner: object, name: string, call: Call) {
  const known = getOwnPropertyDescriptor(owner, name);
  if (typeof known?.value !== 'function') return;
  defineProperty(owner, name, { ...known, value: disguise(known.value, { apply: call }) });
}
export function replaceGetter(owner: object, name: string, call: Call) {
  const known = getOwnPropertyDescriptor(owner, name);
  if (known?.get) defineProperty(owner, name, { ...known, get: disguise(known.get, { apply: call }) });
}
