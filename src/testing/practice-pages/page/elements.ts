// Makes elements.
import type { Chat } from '../model/chat';

export type Child = Node | string | false | null | undefined;
type Attributes = Record<string, string | number | boolean | null | undefined | ((event: never) => void)>;

/** `h('a.row.is-muted', { href, click }, ...children)`. A function is a listener for the event of its name. */
export function h(tagAndClasses: string, attributes: Attributes = {}, ...children: Child[]): HTMLElement {
  const [tag, ...classes] = tagAndClasses.split('.');
  const element = document.createElement(tag || 'div');
  if (classes.length > 0) element.className = classes.join(' ');
  for (const [name, value] of Object.entries(attributes)) {
    if (typeof value === 'function') element.addEventListener(name, value as EventListener);
    else if (value !== false && value !== null && value !== undefined) element.setAttribute(name, String(value));
  }
  element.append(...children.filter((child): child is Node | string => Boolean(child)));
  return element;
}

const SHAPES = {
  clock: 'M12 4a8 8 0 1 0 0 16 8 8 0 0 0 0-16M12 8v4l3 2',
  ticks: 'M2 13l4 4 9-10M11 16l1 1 9-10',
  alert: 'M12 4a8 8 0 1 0 0 16 8 8 0 0 0 0-16M12 8v5M12 16v.1',
  muted: 'M4 10v4h3l5 4V6l-5 4zM16 10l4 4M20 10l-4 4',
  send: 'M5 12L3 4l18 8-18 8zM5 12h7',
  microphone: 'M9 6a3 3 0 0 1 6 0v5a3 3 0 0 1-6 0zM6 11a6 6 0 0 0 12 0M12 17v4',
  close: 'M6 6l12 12M18 6L6 18',
  back: 'M19 12H5M11 6l-6 6 6 6',
  down: 'M6 9l6 6 6-6',
  leave: 'M10 4H5v16h5M10 12h10M16 8l4 4-4 4',
};
export type Shape = keyof typeof SHAPES;

export function drawShape(shape: Shape, title?: string): SVGElement {
  const make = (tag: string) => document.createElementNS('http://www.w3.org/2000/svg', tag) as SVGElement;
  const svg = make('svg');
  svg.setAttribute('viewBox', '0 0 24 24');
  if (title) svg.appendChild(make('title')).append(title);
  svg.appendChild(make('path')).setAttribute('d', SHAPES[shape]);
  return svg;
}

/** The letters are drawn by the style sheet, so that they are no text of the page. */
export function drawAvatar({ title, peerId }: Chat): HTMLElement {
  const letters = (title.match(/(?<!\S)\p{L}/gu) ?? ['#']).slice(0, 2).join('');
  const avatar = h('.avatar', { 'data-letters': letters });
  avatar.style.setProperty('--hue', String((Math.abs(Number(peerId)) * 47) % 360));
  return avatar;
}

/** Only looks like a code. */
export function drawCode(attributes: Attributes = {}): HTMLElement {
  const canvas = h('canvas.code', { width: 25, height: 25, ...attributes }) as HTMLCanvasElement;
  const pen = canvas.getContext('2d');
  for (let cell = 0; cell < 625; cell++) {
    if (Math.sin(cell * cell) > 0) pen?.fillRect(cell % 25, Math.floor(cell / 25), 1, 1);
  }
  return canvas;
}
