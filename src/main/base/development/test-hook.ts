// Shows a feature's insides to an end-to-end test, which finds them among the core's globals through a debugger.
export function publishTestHook(name: `__hv${string}Test`, hook: object): void {
  Object.assign(globalThis, { [name]: Object.freeze(hook) });
}
