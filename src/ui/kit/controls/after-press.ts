/**
 * Runs what may move the controls: at once, or after the click when the pointer is being pressed. A control that moves
 * away under the pointer gets no click.
 */
export function afterPress(run: () => void) {
  if (!document.querySelector(':active')) return run();
  const release = new AbortController();
  const finish = () => {
    release.abort();
    setTimeout(run); // the click follows the release
  };
  for (const type of ['pointerup', 'pointercancel']) window.addEventListener(type, finish, release);
}
