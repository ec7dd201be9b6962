// The bar above all programs that says that a service is shared, with the way to end it. For a screen or a window the
// browser has one of its own; ours would stand in that picture, with the shell's long address on top.
import type { FloatingBar } from '../../../host/api';
import type { Lang } from '../../../shared/base/language';
import type { ScreenShareView } from '../../../shared/sharing/screen-share';
import { screenShareText } from './screen-share-texts';

export type SharePillDeps = {
  setFloatingBar: (bar: FloatingBar | null) => void;
  isWanted: () => boolean;
  /** No names may be shown. */
  isHidden: () => boolean;
  stopAll: () => void;
  lang: () => Lang;
};

export function createSharePill({ setFloatingBar, isWanted, isHidden, stopAll, lang }: SharePillDeps) {
  /** The person has put it away; the next share brings it back. */
  let putAwayAt = Number.NEGATIVE_INFINITY;
  let lastState = '';

  const text = (key: Parameters<typeof screenShareText>[1], params?: Record<string, string | number>) =>
    screenShareText(lang(), key, params);

  function sentence(shares: readonly ScreenShareView[]): string {
    const service = shares[0]?.serviceName;
    if (!service || isHidden()) return text('pillGeneric');
    const others = new Set(shares.map(({ instanceId }) => instanceId)).size - 1; // one may show several things
    if (others === 0) return text('pillOne', { service });
    return text(others === 1 ? 'pillTwo' : 'pillMany', { service, count: others });
  }

  function update(shares: readonly ScreenShareView[]) {
    const newest = shares.at(-1);
    const isInPicture = shares.some(({ sourceKind }) => sourceKind !== 'service');
    const isShown = newest !== undefined && !isInPicture && isWanted() && newest.startedAt > putAwayAt;
    const line = isShown ? sentence(shares) : '';
    const state = isShown ? [line, ...shares.map(({ shareId }) => shareId)].join() : '';
    if (state === lastState) return;
    lastState = state;
    if (!isShown) return setFloatingBar(null);
    const putAway = () => {
      putAwayAt = newest.startedAt;
      update(shares);
    };
    setFloatingBar({
      title: text('pillTitle'),
      text: line,
      since: shares[0]!.startedAt,
      buttons: [
        {
          label: text('stopAction'),
          hint: text(shares.length > 1 ? 'pillStopAll' : 'pillStop'),
          isDanger: true,
          run: stopAll,
        },
        { label: '×', hint: text('pillHideHint'), run: putAway },
      ],
      onClosed: putAway,
    });
  }

  return { update };
}
