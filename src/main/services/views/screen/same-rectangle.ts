/*
 * Compares position and size exactly, so that unchanged bounds need no `setBounds`.
 */
import type { Rectangle } from '../../../../host/api';

export const sameRectangle = (a: Rectangle, b: Rectangle) =>
  a.x === b.x && a.y === b.y && a.width === b.width && a.height === b.height;
