// Tells the core whether somebody is signed in to the service.
import { SIGN_IN_MARKS } from '../../shared/services/sign-in-marks';

const CHECK_EVERY_MS = 1_000;

/** Null while the page does not show it, for example because it is loading. */
export type LoginDetector = (page: ParentNode) => boolean | null;

export const LOGIN_DETECTORS: Readonly<Record<string, LoginDetector>> = {
  whatsapp(page) {
    const { signedIn, signedOut } = SIGN_IN_MARKS.whatsapp;
    if (page.querySelector(signedIn.join())) return true;
    return page.querySelector(signedOut.join()) ? false : null;
  },
  telegram(page) {
    const { signedIn, signedOut } = SIGN_IN_MARKS.telegram;
    const shows = (marks: readonly string[]) =>
      [...page.querySelectorAll(marks.join())].some((element) => element.getClientRects().length > 0);
    if (shows(signedOut)) return false;
    return shows(signedIn) ? true : null;
  },
};

/** A state counts when two checks in a row see it: pages show both for a moment while they change. */
export function startLoginWatcher(detect: () => boolean | null, report: (isSignedIn: boolean) => void) {
  let seen: boolean | null = null;
  let reported: boolean | null = null;
  const check = () => {
    const before = seen;
    seen = detect();
    if (seen === null || seen !== before || seen === reported) return;
    reported = seen;
    report(seen);
  };
  setInterval(check, CHECK_EVERY_MS);
  check();
}
