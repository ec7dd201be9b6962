// Where in a page a click belongs. A frame of another site has a target of its own, and the browser passes on to it what
// the page gets only while the page is shown.
import type { Point } from '../../api';
import type { ProtocolTarget } from '../protocol/protocol';
import type { PageFrames } from './page-frames';

/** The target's upper left corner in the page. */
export type Corner = { target: ProtocolTarget; left: number; top: number };
type Frames = Pick<PageFrames, 'listIds' | 'targetOf'>;

export async function findCorner(frames: Frames, target: ProtocolTarget, point: Point): Promise<Corner> {
  const hasOthers = frames.listIds().some((id) => frames.targetOf(id) !== target);
  const corner = { target, left: 0, top: 0 };
  return hasOthers ? findInside(frames, corner, point).catch(() => corner) : corner; // the frame may have gone
}

/** `point` is counted from the corner. */
async function findInside(frames: Frames, corner: Corner, { x, y }: Point): Promise<Corner> {
  const { target } = corner;
  const { cssVisualViewport } = await target.send('Page.getLayoutMetrics');
  const place = { x: Math.round(x + cssVisualViewport.pageX), y: Math.round(y + cssVisualViewport.pageY) };
  const { backendNodeId } = await target.send('DOM.getNodeForLocation', place);
  const { node } = await target.send('DOM.describeNode', { backendNodeId });
  const inner = node.frameId === undefined ? null : frames.targetOf(node.frameId);
  if (!inner || inner === target) return corner;
  const { model } = await target.send('DOM.getBoxModel', { backendNodeId });
  const [left = 0, top = 0] = model.content;
  const innerCorner = { target: inner, left: corner.left + left, top: corner.top + top };
  return findInside(frames, innerCorner, { x: x - left, y: y - top });
}
