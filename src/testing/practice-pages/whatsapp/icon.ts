// An icon, named by an attribute in the older layout and by its title today.

import type { Message } from '../model/chat';
import { drawShape, h, type Shape } from '../page/elements';
import type { Session } from '../page/session';

export const drawIcon = (session: Session, shape: Shape, older: string, today: string) =>
  session.isToday
    ? h('span.icon', {}, drawShape(shape, today))
    : h('span.icon', { 'data-icon': older }, drawShape(shape));

const STATUS_ICONS = {
  pending: ['clock', 'time', 'wds-ic-status-pending'],
  sent: ['ticks', 'dblcheck', 'wds-ic-delivered'],
  read: ['ticks', 'dblcheck-ack', 'wds-ic-read'],
  failed: ['alert', 'error', 'wds-ic-error'],
} as const;

export function drawStatus(session: Session, { status }: Message, place: 'msg' | 'status') {
  if (!status) return null;
  const [shape, older, today] = STATUS_ICONS[status];
  return h(`span.ticks.${status}`, {}, drawIcon(session, shape, `${place}-${older}`, today));
}
