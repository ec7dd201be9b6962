// The part of a desktop that shows notifications; this one writes them down.
import type { Application } from './application';

const NOTIFIER = 'org.freedesktop.Notifications';
const PATH = '/org/freedesktop/Notifications';

/** Before the application starts. Answers the list that grows. */
export async function collectNotifications(desktop: Application['desktop']) {
  const shown: Array<{ title: string; body: string }> = [];
  const takenBack: string[] = [];
  const bus = await desktop.own(NOTIFIER);
  bus.serve(PATH, NOTIFIER, {
    methods: {
      GetCapabilities: { takes: '', gives: 'as', run: () => [['body']] },
      CloseNotification: {
        takes: 'u',
        gives: '',
        run: (id: number) => void takenBack.push(shown[id - 1]?.title ?? ''),
      },
      Notify: {
        takes: 'susssasa{sv}i',
        gives: 'u',
        run: (...[, , , title, body]: string[]) => [shown.push({ title: title!, body: body! })],
      },
    },
  });
  return Object.assign(shown, {
    /** The titles of those that the application has closed again. */
    takenBack,
    /** The newest one with that text. */
    click(wanted: string) {
      const place = shown.findLastIndex(({ title, body }) => `${title} ${body}`.includes(wanted));
      bus.emit(PATH, NOTIFIER, 'ActionInvoked', 'us', [place + 1, 'default']);
    },
  });
}
