// Draws every picture of the brand from its shapes in src/shared/brand-shapes.ts: run it again when they change.
//   node resources/brand/draw.mjs
import { mkdirSync, writeFileSync } from 'node:fs';
import { dirname, join, resolve } from 'node:path';
import { chromium } from 'playwright-core';
import { createServer } from 'vite';

const root = resolve(import.meta.dirname, '../..');
const resources = join(root, 'resources');
const server = await createServer({
  root,
  configFile: false,
  appType: 'custom',
  logLevel: 'error',
  server: { middlewareMode: true, hmr: false, ws: false, watch: null },
});
const shapes = await server.ssrLoadModule('/src/shared/brand-shapes.ts');
const { MARK_BANDS, MARK_DOT_Y, MARK_RIBBON, RIBBON_STOPS, RIBBON_VECTOR, DOT_FILL, TILE, markDetailForSize } = shapes;

const stop = (offset, color, opacity = 1) =>
  `<stop offset="${offset}" stop-color="${color}" stop-opacity="${opacity}"/>`;

/** Without a colour for them there are no dots. */
function drawMark(detail, { ribbon, dots }) {
  const { stroke, dotRadius, dots: allPlaces } = MARK_BANDS[detail];
  const places = dots ? allPlaces : [];
  const circles = places.map((x) => `<circle cx="${x}" cy="${MARK_DOT_Y}" r="${dotRadius}"/>`).join('');
  return (
    `<path d="${MARK_RIBBON}" fill="none" stroke="${ribbon}" stroke-width="${stroke}" ` +
    `stroke-linecap="round" stroke-linejoin="round"/><g fill="${dots}">${circles}</g>`
  );
}

/** The mark on its dark tile: readable on every background. */
function drawTile(detail, hasDots = true) {
  const { x1, y1, x2, y2 } = RIBBON_VECTOR;
  const { radius, gradient, highlight, rim } = TILE;
  const inset = rim.width / 2;
  const shine =
    `<rect width="100" height="100" rx="${radius}" fill="url(#shine)"/>` +
    `<rect x="${inset}" y="${inset}" width="${100 - rim.width}" height="${100 - rim.width}" rx="${radius - inset}" ` +
    `fill="none" stroke="${rim.color}" stroke-opacity="${rim.opacity}" stroke-width="${rim.width}"/>`;
  return (
    `<defs><linearGradient id="tile" x1="0" y1="0" x2="1" y2="1">${stop(0, gradient[0])}${stop(1, gradient[1])}` +
    `</linearGradient><radialGradient id="shine" cx="0.28" cy="0.18" r="0.75">` +
    `${stop(0, highlight.color, highlight.opacity)}${stop(1, highlight.color, 0)}</radialGradient>` +
    `<linearGradient id="ribbon" x1="${x1}" y1="${y1}" x2="${x2}" y2="${y2}">` +
    `${RIBBON_STOPS.map(({ at, onDark }) => stop(at, onDark)).join('')}</linearGradient></defs>` +
    `<rect width="100" height="100" rx="${radius}" fill="url(#tile)"/>${detail === 'l' ? shine : ''}` +
    drawMark(detail, { ribbon: 'url(#ribbon)', dots: hasDots && DOT_FILL.onDark })
  );
}

/** The menu bar of macOS colours the picture itself and only looks at how opaque it is. The ribbon fills it. */
const drawTemplate = (detail, hasDots = true) =>
  `<g transform="scale(1.19) translate(-9 -7)">${drawMark(detail, { ribbon: '#000', dots: hasDots && '#000' })}</g>`;

/**
 * Like the dot that the application draws on icons without an unread picture of their own. It would cut through the
 * dots of the mark, so these are left out.
 */
function addUnreadDot(drawing, size, dotColor) {
  const radius = 22;
  const ring = radius + Math.max(100 / size, 6);
  const [x, y] = [100 - radius - 2, radius + 2];
  return (
    `<defs><mask id="free"><rect x="-50" y="-50" width="200" height="200" fill="#fff"/>` +
    `<circle cx="${x}" cy="${y}" r="${ring}" fill="#000"/></mask></defs>` +
    `<g mask="url(#free)">${drawing}</g><circle cx="${x}" cy="${y}" r="${radius}" fill="${dotColor}"/>`
  );
}

const svg = (drawing) => `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 100 100">${drawing}</svg>\n`;

const browser = await chromium.launch({
  executablePath: process.env.HV_BROWSER ?? '/usr/bin/chromium',
  args: process.getuid?.() === 0 ? ['--no-sandbox'] : [],
});
const page = await browser.newPage();

async function writePng(file, size, drawing) {
  await page.setViewportSize({ width: size, height: size });
  await page.setContent(`<style>body{margin:0}svg{display:block;width:${size}px;height:${size}px}</style>${drawing}`);
  write(file, await page.screenshot({ omitBackground: true }));
}

function write(file, content) {
  const path = join(resources, file);
  mkdirSync(dirname(path), { recursive: true });
  writeFileSync(path, content);
}

const UNREAD_RED = '#ef4444';
const SCALES = { '': 1, '@1.25x': 1.25, '@1.5x': 1.5, '@2x': 2, '@3x': 3 };

write('brand/icon.svg', svg(`<title>Halvana</title>${drawTile('l')}`));
await writePng('app-icon.png', 512, svg(drawTile('l')));
for (const [suffix, scale] of Object.entries(SCALES)) {
  const size = 16 * scale;
  const detail = markDetailForSize(size);
  await writePng(`tray/tray-color${suffix}.png`, size, svg(drawTile(detail)));
  const unread = addUnreadDot(drawTile(detail, false), size, UNREAD_RED);
  await writePng(`tray/tray-color-unread${suffix}.png`, size, svg(unread));

  if (!Number.isInteger(scale)) continue; // macOS has whole scales only
  const menuBarSize = 18 * scale;
  const template = markDetailForSize(menuBarSize);
  await writePng(`tray/trayTemplate${suffix}.png`, menuBarSize, svg(drawTemplate(template)));
  const unreadTemplate = addUnreadDot(drawTemplate(template, false), menuBarSize, '#000');
  await writePng(`tray/trayUnreadTemplate${suffix}.png`, menuBarSize, svg(unreadTemplate));
}

await browser.close();
await server.close();
