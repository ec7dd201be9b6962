// Screens and windows of the desktop as sources of pictures. The shell page captures them: no view can.
import type { ScreenSource } from '../../api';
import { createEventSource, type ReportError } from '../../events';
import type { CastLimits } from '../../in-page/cast-wire';
import type { ChosenScreen, ScreenPicture } from '../../in-page/shell-screens';
import type { ShellPage } from '../target';
import type { Cast, CastReceiver } from './casts';

export type ScreensDeps = { shell: ShellPage; nextId: () => number; report: ReportError };
export type Screens = ReturnType<typeof createScreens>;

const ANY_FPS = 60;

export function createScreens({ shell, nextId, report }: ScreensDeps) {
  // Holds an id from the moment its source is chosen until it is stopped or has ended. Whichever
  // deletes the entry first wins, so a source that was stopped tells no end, and one that ends
  // twice tells it once.
  const open = new Map<number, () => void>();
  const ids = new WeakMap<ScreenSource, number>();

  // `after` is the number of the last picture the caller has shown, 0 for none yet. A call that
  // fails gives null too, which ends a cast just as a missing picture does.
  const nextPicture = (id: number, limits: CastLimits, after = 0) =>
    shell.call<ScreenPicture | null>('nextScreenPicture', id, limits, after).catch(() => null); // the window has gone

  shell.on('screenEnded', ({ screen }: { screen: number }) => open.get(screen)?.());

  return Object.freeze({
    async choose(first: ScreenSource['kind']): Promise<ScreenSource | null> {
      const id = nextId();
      shell.call('prepareScreen', id);
      const chosen = await shell.call<ChosenScreen | null>('chooseScreen', id, first);
      if (!chosen) return null;
      const ended = createEventSource(report);
      open.set(id, () => open.delete(id) && ended.emit());
      const source: ScreenSource = Object.freeze({
        kind: chosen.isWindow ? 'window' : 'screen',
        size: Object.freeze({ width: chosen.width, height: chosen.height }),
        async picture(size) {
          const picture = await nextPicture(id, { ...size, maxFps: ANY_FPS });
          return picture && Buffer.from(picture.jpeg, 'base64');
        },
        stop() {
          if (open.delete(id)) shell.call('stopScreen', id);
        },
        onEnded: ended.listen,
      });
      ids.set(source, id);
      return source;
    },
    closeChoosers: () => void shell.call('closeScreenChoosers'),

    cast(source: ScreenSource, firstLimits: CastLimits, receiver: CastReceiver): Cast {
      // A source that `choose` did not make here has no id and is asked for as 0.
      const id = ids.get(source) ?? 0;
      let limits = firstLimits;
      let isRunning = true;
      let noteTaken = () => {};

      async function run() {
        let shown = 0;
        while (isRunning) {
          // Set before the picture is asked for, so fetching and taking it count towards the
          // interval. With a `maxFps` of 20 that is 50 ms: if both took 30, the loop waits 20
          // more, and if they took 70, it goes on almost at once.
          const dueAt = performance.now() + 1_000 / limits.maxFps;
          const picture = await nextPicture(id, limits, shown);
          // Stopped while the picture was on its way: it is dropped, and `onEnded` is not called.
          if (!isRunning) return;
          if (picture === null) {
            isRunning = false;
            return receiver.onEnded();
          }
          // Made before `show`, since the receiver may call `pictureTaken` from within it. Later,
          // that call would reach the old resolver and the loop would wait for good.
          const taken = new Promise<void>((resolve) => {
            noteTaken = resolve;
          });
          shown = picture.number;
          receiver.show(picture.jpeg);
          await taken;
          // Without `unref` the timer would keep the process alive between two pictures.
          await new Promise((resolve) => setTimeout(resolve, dueAt - performance.now()).unref());
        }
      }

      run().catch(report);
      return {
        setLimits(next) {
          // Counts from the next round of the loop; a picture already asked for keeps the old
          // limits.
          limits = next;
        },
        pictureTaken: () => noteTaken(),
        stop() {
          isRunning = false;
        },
      };
    },
  });
}
