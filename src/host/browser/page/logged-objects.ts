// While the host listens to a page, the browser keeps whatever the page logs or throws for us to look at. Nobody does,
// and chats stay open for days.
import type { Target } from '../target';

const FREE_AFTER_MS = 3_000; // logs come in bursts

/** `isRead`: the developer tools are open, and show the same entries. */
export function freeLoggedObjects(target: Target, isRead: () => boolean) {
  let isPlanned = false;

  function freeSoon() {
    if (isPlanned) return;
    isPlanned = true;
    setTimeout(() => {
      isPlanned = false;
      if (!isRead()) target.send('Runtime.discardConsoleEntries');
    }, FREE_AFTER_MS).unref();
  }
  target.on('Runtime.consoleAPICalled', freeSoon);
  target.on('Runtime.exceptionThrown', freeSoon);
}
