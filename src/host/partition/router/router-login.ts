// Earns a partition's login at the router before anything is loaded. A service worker may make the partition's first
// request, and nobody is asked for a login then: the browser would show its own password box.
import type { Target } from '../../browser/target';

/** Only the router answers it, and nothing leaves the computer. */
export const LOGIN_ADDRESS = 'http://router-login.invalid/';

/** `blankPage` must be prepared, so that it answers the router's question. */
export async function logInAtRouter(blankPage: Target) {
  const expression = `fetch('${LOGIN_ADDRESS}', { mode: 'no-cors', credentials: 'include' }).then(() => {})`;
  const { exceptionDetails } = await blankPage.send('Runtime.evaluate', { expression, awaitPromise: true });
  if (exceptionDetails) throw new Error('the router did not take the login of a partition');
}
