// Tells how to read the times and dates that the page shows: its zone and its order of day and month.
import type { PageClock } from '../../../shared/assistant/page-operations';
import { attempt } from '../../../shared/base/attempt';

/** 31 can only be a day, so its place shows how a locale orders its dates. */
export function pageClock(): PageClock {
  const writeIn = (locale?: string) =>
    attempt(
      () => new Date(2026, 0, 31).toLocaleDateString(locale),
      () => null,
    );
  const { lang } = document.documentElement;
  return { tzOffsetMin: new Date().getTimezoneOffset(), dateHint: writeIn(), langHint: lang ? writeIn(lang) : null };
}
