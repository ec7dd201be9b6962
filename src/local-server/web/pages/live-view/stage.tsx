// The room for the picture. Its size goes to the computer, which sends no more pixels than fit.
import { type ReactNode, useEffect, useRef } from 'react';
import { texts } from '../texts/texts';
import { captureInput } from './input/capture-input';
import type { ViewerState } from './session/viewer-state';
import type { SessionProps } from './viewer';

/** Fitting never enlarges: the picture would only blur. */
function sizeOf({ status, look: { fit, zoom } }: ViewerState) {
  const real = status?.view.w ? { width: status.view.w * zoom, height: status.view.h * zoom } : null;
  if (real && fit === 'native') return real;
  return { width: `${zoom * 100}%`, height: `${zoom * 100}%`, maxWidth: real?.width, maxHeight: real?.height };
}

export function Stage({ session, state, children }: SessionProps & { children: ReactNode }) {
  const room = useRef<HTMLDivElement>(null);
  const video = useRef<HTMLVideoElement>(null);
  const field = useRef<HTMLTextAreaElement>(null);
  const picture = state.isAuthorized ? state.picture : null;
  // Also while it is paused: keys must not fall through to this browser.
  const hasInput = state.status !== null && state.status.input !== 'off';

  useEffect(() => {
    const observer = new ResizeObserver(([entry]) => {
      const { width, height } = entry!.contentRect;
      session.setStage({ width, height, scale: devicePixelRatio });
    });
    observer.observe(room.current!);
    return () => observer.disconnect();
  }, [session]);
  useEffect(() => {
    video.current!.srcObject = picture;
  }, [picture]);
  useEffect(() => (hasInput ? captureInput(video.current!, field.current!, session) : undefined), [hasInput, session]);

  return (
    <div ref={room} className="relative min-h-0 flex-1 bg-black outline-accent-line has-[textarea:focus]:outline-2">
      <div className="absolute inset-0 flex overflow-auto">
        <video
          ref={video}
          autoPlay
          muted
          playsInline
          disablePictureInPicture
          aria-label={texts.liveView.picture}
          className="m-auto max-w-none shrink-0 object-contain"
          style={sizeOf(state)}
        />
      </div>
      {hasInput && (
        <textarea
          ref={field}
          aria-label={texts.liveView.keyboard}
          autoCapitalize="off"
          autoComplete="off"
          spellCheck={false}
          className="pointer-events-none fixed size-px resize-none opacity-0"
        />
      )}
      {children}
    </div>
  );
}
