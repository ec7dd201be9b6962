// The browser's functions as they were before the page's code ran. Pages replace what they like, also what language
// features use behind the scenes (`call`, iterators, setters on Object.prototype). So the guards call only what is kept
// here, and the records that they give to the browser have no prototype.
export const { apply, defineProperty, getOwnPropertyDescriptor } = Reflect;
export const NativeEvent = Event;
export const toText = String;
export const setTimer: (run: () => void, afterMs: number) => void = setTimeout.bind(window);
const NativeCustomEvent = CustomEvent;
const NativeProxy = Proxy;
const NativeTypeError = TypeError;
const { addEventListener, dispatchEvent } = EventTarget.prototype;
const detailOf = getterOf(CustomEvent.prototype, 'detail');
const meetingPoint = performance;

const { captureStackTrace } = Error as unknown as { captureStackTrace(error: Error, above: unknown): void };
const { exec } = RegExp.prototype;
const { replace } = String.prototype;
/** A function of the language itself stands in the trace of its errors; one of the document does not. */
const OWN_FRAME = /^.*\n( +at .* \(<anonymous>\)\n)/;
const functionText = Function.prototype.toString;
const texts = new WeakMap<object, string>();
const textOf = texts.get.bind(texts) as (value: unknown) => string | undefined;
const noteText = texts.set.bind(texts);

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

/** Passes for the browser's own. */
export function disguise<T extends object>(target: T, traps: ProxyHandler<T>): T {
  const disguised = new NativeProxy(target, { __proto__: null, ...traps } as object);
  if (typeof target === 'function') noteText(disguised, textOf(target) ?? apply(functionText, target, []));
  return disguised;
}

/** What is disguised would read "function () { [native code] }", without its name. */
export function disguiseTexts() {
  const devices = globalThis.MediaDevices?.prototype as MediaDevices | undefined; // none on an insecure connection
  // The host has put its own before these.
  const { query } = globalThis.Permissions?.prototype ?? {};
  for (const replaced of [
    window.open,
    Document.prototype.open,
    HTMLElement.prototype.click,
    EventTarget.prototype.dispatchEvent,
    Element.prototype.attachShadow,
    devices?.getUserMedia,
    devices?.getDisplayMedia,
    query,
  ])
    if (replaced) noteText(replaced, `function ${replaced.name}() { [native code] }`);
  replaceMethod(Function.prototype, 'toString', (native, receiver) => textOf(receiver) ?? apply(native, receiver, []));
}

/** An error of the browser's own function tells where the page called it, and nothing of what stands between. */
function withoutTraces(call: Call): Call {
  return function answer(native, receiver, args) {
    try {
      return call(native, receiver, args);
    } catch (error) {
      if (error instanceof NativeTypeError) {
        const ownFrame = apply(exec, OWN_FRAME, [error.stack])?.[1] ?? '';
        captureStackTrace(error, answer);
        error.stack = apply(replace, error.stack, ['\n', `\n${ownFrame}`]);
      }
      throw error;
    }
  };
}

/** From now on `call` answers. Nothing happens where the browser has no such function. */
export function replaceMethod(owner: object, name: string, call: Call) {
  const known = getOwnPropertyDescriptor(owner, name);
  if (typeof known?.value !== 'function') return;
  defineProperty(owner, name, { ...known, value: disguise(known.value, { apply: withoutTraces(call) }) });
}
export function replaceGetter(owner: object, name: string, call: Call) {
  const known = getOwnPropertyDescriptor(owner, name);
  if (known?.get) defineProperty(owner, name, { ...known, get: disguise(known.get, { apply: withoutTraces(call) }) });
}
