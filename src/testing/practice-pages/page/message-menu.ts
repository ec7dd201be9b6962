// What a person can begin with a message, by a right click on it.
import type { Message } from '../model/chat';
import type { Task } from '../model/frames';
import { h } from './elements';
import type { Session } from './session';

const NAMES: Record<Task['what'], [english: string, indonesian: string]> = {
  reply: ['Reply', 'Balas'],
  edit: ['Edit', 'Edit'],
  forward: ['Forward', 'Teruskan'],
};

/** Only the person's own messages can be edited. */
export function offerTasks(session: Session, { id, status }: Message, tasks: ReadonlyArray<Task['what']>) {
  return (event: MouseEvent) => {
    event.preventDefault();
    const offered = tasks.filter((what) => what !== 'edit' || status !== undefined);
    const begin = (what: Task['what']) => {
      menu.remove();
      session.begin({ what, id });
    };
    const menu = h(
      '.menu',
      { popover: 'auto', toggle: ({ newState }: ToggleEvent) => newState === 'closed' && menu.remove() },
      ...offered.map((what) => h('button', { click: () => begin(what) }, session.say(...NAMES[what]))),
    );
    Object.assign(menu.style, { left: `${event.clientX}px`, top: `${event.clientY}px` });
    document.body.append(menu);
    menu.showPopover();
  };
}
