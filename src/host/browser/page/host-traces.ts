// Takes from a site's own world what only the host has brought there.

/** The window's page needs this feature for `(display-state)`. Sites have functions of their own by these names. */
const WINDOW_FUNCTIONS = `for (const name of ['minimize', 'maximize', 'restore', 'setResizable']) delete window[name];`;

/**
 * The host has to follow a page's contexts, and for that the browser sends it all that the page logs: it reads each
 * object for a preview, which sites take for a sign of a robot, and keeps it for ever. Nobody would read it.
 */
const QUIET_CONSOLE = `for (const name of Object.keys(console)) {
  if (typeof console[name] !== 'function' || name === 'createTask' || name === 'context') continue;
  console[name] = new Proxy(console[name], { __proto__: null, apply() {} });
}`;

export const resolveTraceRemoval = ({ isConsoleRead }: { isConsoleRead: boolean }): string =>
  isConsoleRead ? WINDOW_FUNCTIONS : `${WINDOW_FUNCTIONS}\n${QUIET_CONSOLE}`;
