// Somebody elsewhere who clicks and presses keys in "mail" without rest. None of it leaves a text there, so that a
// letter of the person's would be seen.
import type { TypingPerson } from './typing-person';

const WORK = `(() => {
  const { remote } = __hvCoreTest.core.views;
  const id = 'custom-000001';
  remote.holdLive(id);
  remote.setRemoteControl(id, { notice() {}, offerUrl() {} });
  const place = { x: 400, y: 500, button: 'left', clickCount: 1 };
  const key = { key: 'End', code: 'End' };
  const steps = [
    { type: 'mouseDown', ...place }, { type: 'mouseUp', ...place }, { type: 'keyDown', ...key }, { type: 'keyUp', ...key },
  ];
  const send = (step) => new Promise((done) => {
    const pause = () => setTimeout(done, 25);
    remote.injectRemote(id, (page) => page.remote.send([step]).then(pause, pause)) || pause();
  });
  (async () => {
    for (let at = 0; ; at++) await send(steps[at % steps.length]);
  })();
})()`;

export const letViewerWork = ({ inCore }: TypingPerson) => inCore<void>(WORK);
