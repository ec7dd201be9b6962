// The road of one session's input: each message is planned, waits for its turn, and is carried out in the page.
import type { Point, RemoteAct } from '../../../../host/api';
import type { Logger } from '../../../base/logging/log';
import type { Timers } from '../../../base/timing/timers';
import type { ViewManager } from '../../../services/views/manager/view-manager';
import type { RemoteInput, RemoteInputMessage, RemoteInputOwner } from './contract';
import { type MouseButton, type PageStep, planRemoteInput } from './input-plan';
import { RemoteInputQueue } from './input-queue';
import { createInputSink } from './input-sink';

export type RemoteInputDeps = {
  views: { remote: Pick<ViewManager['remote'], 'injectRemote' | 'releaseButtons' | 'viewSize'> };
  platform: string;
  timers: Timers;
  log: Logger;
};

function toActs(step: PageStep): readonly RemoteAct[] {
  if (step.kind === 'events') return step.events;
  return [step.kind === 'insertText' ? { type: 'text', text: step.text } : { type: 'edit', command: step.command }];
}

/**
 * Wider than what the queue calls a move. A lost wheel turn need not be reported, but waiting
 * turns are not merged, as each carries its own distance.
 */
const isMove = ({ type }: RemoteAct) => type === 'mouseMove' || type === 'mouseWheel';

export function createRemoteInput(
  { views, platform, timers, log }: RemoteInputDeps,
  owner: RemoteInputOwner,
): RemoteInput {
  const sink = createInputSink({ views, platform, log });
  const queue = new RemoteInputQueue(timers, (err) =>
    log.warn('input jarak jauh gagal diterapkan', { sid: owner.sid, err }),
  );
  /** As the viewer holds them. */
  const held = new Set<MouseButton>();
  /** As the page knows them: a step may still wait, or have been refused. */
  const pressed = new Set<MouseButton>();
  let pointer: Point = { x: 0, y: 0 };
  let round = 0; // a step that began before `letGo` is not wanted after it

  // A press is noted before it is sent, a release only after it has arrived. If the release is
  // lost, the button stays in `pressed` and `letGo` can still free it.
  function notePointer(act: RemoteAct, { mayRelease }: { mayRelease: boolean }) {
    if (!('x' in act)) return;
    pointer = { x: act.x, y: act.y };
    if (act.type === 'mouseWheel' || !act.button || act.button === 'none') return;
    if (act.type === 'mouseDown') pressed.add(act.button);
    if (act.type === 'mouseUp' && mayRelease) pressed.delete(act.button);
  }

  async function inject(id: string, acts: readonly RemoteAct[], isWanted: () => boolean) {
    // Noted at the last moment before it is sent: `letGo` may come before the page has answered.
    const begin = () => {
      if (!isWanted()) return false;
      for (const act of acts) notePointer(act, { mayRelease: false });
      return true;
    };
    const hasArrived = await sink.inject(id, acts, begin);
    // After `letGo` the set is already cleared. Without this check a late answer to a mouse-down
    // would put the button back into it, and a wanted stop would be reported as a refusal.
    if (!isWanted()) return;
    if (hasArrived) for (const act of acts) notePointer(act, { mayRelease: true });
    else if (!acts.every(isMove)) owner.onRefused();
  }

  async function copy(id: string, cut: boolean, isWanted: () => boolean) {
    if (!isWanted()) return;
    const outcome = await sink.copy(id);
    if (owner.serviceId() === null) return;
    // Reading takes time. If input stopped or the service changed meanwhile, the text that was
    // read is withheld and the viewer hears "blocked".
    const hasArrived = owner.answerCopy(isWanted() ? outcome : { error: 'blocked' });
    if (cut && hasArrived && 'text' in outcome) await sink.inject(id, [{ type: 'edit', command: 'delete' }], isWanted);
  }

  return Object.freeze({
    apply(message: RemoteInputMessage) {
      const id = owner.serviceId();
      // False would mean a full queue, so a message that leads to nothing counts as taken.
      if (id === null) return true;
      const step = planRemoteInput(message, { platform, view: views.remote.viewSize(id), held });
      if (!step || step.kind === 'drop') return true;
      const begun = round;
      // Ties the step to the service and the round it was planned in. Its coordinates belong to
      // that view, and input that goes off and on again must not revive it.
      const isWanted = () => round === begun && owner.serviceId() === id && owner.inputState() === 'on';
      if (step.kind === 'copy') return queue.push({ run: () => copy(id, step.cut, isWanted) });
      const acts = toActs(step);
      return queue.push({
        move: acts.every(({ type }) => type === 'mouseMove'),
        run: () => inject(id, acts, isWanted),
      });
    },
    letGo(serviceId: string) {
      round++;
      queue.clear();
      held.clear();
      // Built before `pressed` is cleared, and at the last noted pointer place. They bypass the
      // queue, where the new round would make them unwanted.
      const ups = [...pressed].map((button) => ({ type: 'mouseUp', ...pointer, button, clickCount: 1 }) as const);
      pressed.clear();
      if (ups.length > 0) views.remote.releaseButtons(serviceId, ups);
    },
    // Stops the queue but releases no button; that takes `letGo`.
    dispose: () => queue.dispose(),
  });
}
