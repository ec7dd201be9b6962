// The picture of the active service, in the place of its hidden page.
import { useEffect, useState } from 'react';
import { cn } from '../../kit/controls/class-names';
import { getOverlayCoordinator, snapshotOwner, snapshots, useOverlayState } from '../../logic/view-host/overlay';
import type { OverlayState } from '../../logic/view-host/overlay-coordinator';
import { PICTURE_CLASS } from './picture-class';

/**
 * While a new picture is being taken, the last one of the same service fills the area; also when the overlay opened over
 * another service, whose picture must not pass for this one's.
 */
function resolvePicture({ snapshot, open, ready }: OverlayState, activeId: string | null): string | null {
  if (snapshot !== null && activeId !== null && snapshotOwner() === activeId) return snapshot;
  return snapshot !== null || (open && !ready) ? snapshots.get(activeId) : null;
}

/** Follows `source`, but holds the picture before it until the next one is decoded, so that nothing flashes. */
function useDecodedPicture(source: string | null): string | null {
  const [shown, setShown] = useState(source);
  if (shown !== source && (shown === null || source === null)) setShown(source);

  useEffect(() => {
    if (source === null) return;
    let isWanted = true;
    const show = () => isWanted && setShown(source);
    const image = new Image();
    image.src = source;
    image.decode().then(show, show);
    return () => {
      isWanted = false;
    };
  }, [source]);

  return source === null ? null : (shown ?? source);
}

/** Turns true one frame late: the sharp picture must be painted first, or the change would not be animated. */
function useOneFrameLater(isWanted: boolean): boolean {
  const [isOn, setIsOn] = useState(false);
  useEffect(() => {
    if (!isWanted) return setIsOn(false);
    const frame = requestAnimationFrame(() => setIsOn(true));
    return () => cancelAnimationFrame(frame);
  }, [isWanted]);
  return isWanted && isOn;
}

export function OverlaySnapshot({ activeId }: { activeId: string | null }) {
  const overlay = useOverlayState();
  const source = resolvePicture(overlay, activeId);
  const picture = useDecodedPicture(source);
  const isBlurredSource = source !== null && source === overlay.snapshot && overlay.captured === 'blur';
  const isBlurred = useOneFrameLater(picture !== null && (overlay.mode === 'blur' || isBlurredSource));
  if (picture === null) return null;
  return (
    <div
      data-testid="overlay-snapshot"
      data-mode={overlay.mode ?? 'closing'}
      className="absolute inset-0 overflow-hidden bg-canvas"
      onPointerDown={() => overlay.mode === 'plain' && getOverlayCoordinator().dropPlain()}
    >
      <img
        src={picture}
        alt=""
        aria-hidden
        draggable={false}
        decoding="sync"
        data-blurred={isBlurred || undefined}
        className={cn(
          PICTURE_CLASS,
          'transition-[filter,scale] duration-300',
          isBlurred &&
            'scale-[1.04] blur-snapshot brightness-(--snapshot-dim) saturate-125 lite:scale-100 lite:opacity-30 lite:filter-none',
        )}
      />
    </div>
  );
}
