// The picture that a viewer gets while the service may not or cannot be shown. It speaks both languages.
import {
  DOT_FILL,
  MARK_BANDS,
  MARK_DOT_Y,
  MARK_RIBBON,
  markDetailForSize,
  RIBBON_STOPS,
  RIBBON_VECTOR,
  TILE,
} from '../../../../shared/app/brand-shapes';
import type { Lang } from '../../../../shared/base/language';
import type { LiveViewNeutralReason } from '../../../../shared/sharing/live-view-vocabulary';

/**
 * Paints one complete still picture on a 2D canvas, from back to front: background, glow, brand
 * mark, then the lines of text. Sizes and distances derive from the canvas, mostly from its
 * shorter side, so the same layout serves wide and tall pictures. The reason picks a pair of
 * texts, written large in the wanted language and once more, small, in the other. Nothing is kept
 * between calls.
 */
type Context = OffscreenCanvasRenderingContext2D;
type Text = Record<Lang, string>;

const HEADLINE: Text = { id: 'Tampilan Langsung', en: 'Live View' };
const PRIVACY: Text = {
  id: 'Video dijeda demi privasi. Kendali dimatikan.',
  en: 'Video is paused for privacy. Control is off.',
};
const WAIT: Text = { id: 'Video akan tampil sebentar lagi.', en: 'Video will appear in a moment.' };
const RELOAD: Text = { id: 'Coba muat ulang layanan di komputer.', en: 'Try reloading the service on the computer.' };
/**
 * The Record type makes the compiler demand an entry for each reason. Each pair holds what has
 * happened, then what to expect or do.
 */
const TEXTS: Record<LiveViewNeutralReason, [reason: Text, hint: Text]> = {
  app_locked: [{ id: 'Aplikasi terkunci di komputer', en: 'The app is locked on the computer' }, PRIVACY],
  privacy_screen: [{ id: 'Layar Privasi sedang aktif', en: 'Privacy Screen is on' }, PRIVACY],
  service_locked: [{ id: 'Layanan ini dikunci di komputer', en: 'This service is locked on the computer' }, PRIVACY],
  waking: [{ id: 'Membangunkan layanan…', en: 'Waking up the service…' }, WAIT],
  loading: [{ id: 'Memuat layanan…', en: 'Loading the service…' }, WAIT],
  service_error: [{ id: 'Layanan tidak bisa ditampilkan', en: 'The service cannot be displayed' }, RELOAD],
};
const FONTS = 'system-ui, "Segoe UI", Roboto, "DejaVu Sans", sans-serif';
const HALO = { color: '#8B5CF6', opacity: 0.28 };
/** Around MARK_RIBBON. */
const RIBBON_BOX = { x: 20, y: 18, width: 61, height: 67 };

/**
 * Keeps the colour's channels and sets only its alpha: HALO gives `rgb(from #8B5CF6 r g b /
 * 0.28)`.
 */
const faded = ({ color, opacity }: { color: string; opacity: number }) => `rgb(from ${color} r g b / ${opacity})`;
function blend(gradient: CanvasGradient, from: string, to: string) {
  gradient.addColorStop(0, from);
  gradient.addColorStop(1, to);
  return gradient;
}
/**
 * The rim has the same colour at opacity 0. Fading to plain transparent, which is black, would
 * darken the edge.
 */
const glow = (context: Context, x: number, y: number, radius: number, tint: typeof HALO) =>
  blend(context.createRadialGradient(x, y, 0, x, y, radius), faded(tint), faded({ ...tint, opacity: 0 }));

function drawBrandMark(context: Context, left: number, top: number, size: number) {
  const detail = markDetailForSize(size);
  const { stroke, dotRadius, dots } = MARK_BANDS[detail];
  // The corner radius shrinks with the inset, so that the inner outline runs parallel to the outer
  // one. An inset of 2 gives a square of 96.
  const tile = (inset: number) => {
    const path = new Path2D();
    path.roundRect(inset, inset, 100 - 2 * inset, 100 - 2 * inset, TILE.radius - inset);
    return path;
  };
  // Paired with the `restore` at the end; without it the shift and scale would also move the text
  // that the caller writes next.
  context.save();
  context.translate(left, top);
  // From here on the mark is 100 units wide, whatever its size in pixels: at 120 pixels one unit
  // is 1.2.
  context.scale(size / 100, size / 100);
  context.fillStyle = blend(context.createLinearGradient(0, 0, 100, 100), ...TILE.gradient);
  context.fill(tile(0));
  if (detail === 'l') {
    context.fillStyle = glow(context, 28, 18, 75, TILE.highlight);
    context.fill(tile(0));
    context.strokeStyle = faded(TILE.rim);
    context.lineWidth = TILE.rim.width;
    // A stroke lies half on each side of its path. Insetting by half its width keeps the whole rim
    // inside the tile.
    context.stroke(tile(TILE.rim.width / 2));
  }

  // A canvas gradient takes coordinates, not shares of a box, so the vector is mapped onto the
  // ribbon's box. An x1 of 0.5 would become 20 + 0.5 * 61 = 50.5.
  const { x, y, width, height } = RIBBON_BOX;
  const { x1, y1, x2, y2 } = RIBBON_VECTOR;
  const ribbon = context.createLinearGradient(x + x1 * width, y + y1 * height, x + x2 * width, y + y2 * height);
  for (const { at, onDark } of RIBBON_STOPS) ribbon.addColorStop(at, onDark);
  Object.assign(context, { strokeStyle: ribbon, lineWidth: stroke, lineCap: 'round', lineJoin: 'round' });
  context.stroke(new Path2D(MARK_RIBBON));
  context.fillStyle = DOT_FILL.onDark;
  for (const dot of dots) {
    // Starts a new path for each dot; else every fill would paint the earlier dots again.
    context.beginPath();
    context.arc(dot, MARK_DOT_Y, dotRadius, 0, 2 * Math.PI);
    context.fill();
  }
  context.restore();
}

export function drawNeutralScreen(context: Context, reason: LiveViewNeutralReason, lang: Lang) {
  const { width, height } = context.canvas;
  // On 1280 by 720 the unit is 720 and `middle` is 273.6. The mark is then 115 pixels wide, with
  // its left at 583 and its top at 159, and ends just above the first line of text.
  const unit = Math.min(width, height);
  const middle = 0.38 * height;
  const background = blend(context.createLinearGradient(0, 0, 0, height), '#0e1022', '#171a36');
  // The background covers all that was there, so it has to be painted before the translucent glow.
  for (const fill of [background, glow(context, width / 2, middle, 0.6 * unit, HALO)]) {
    context.fillStyle = fill;
    context.fillRect(0, 0, width, height);
  }
  const markSize = Math.round(0.16 * unit);
  drawBrandMark(context, Math.round((width - markSize) / 2), Math.round(middle - markSize), markSize);

  const [line, hint] = TEXTS[reason];
  const other = lang === 'id' ? 'en' : 'id';
  const write = (text: string, weight: number, size: number, color: string, baseline: number) => {
    context.font = `${weight} ${Math.round(size * unit)}px ${FONTS}`;
    context.fillStyle = color;
    // The last argument squeezes a line that is wider than 86% of the canvas, instead of letting
    // it run over the edges.
    context.fillText(text, width / 2, baseline, 0.86 * width);
  };
  // Makes the x that `write` passes the middle of each line.
  context.textAlign = 'center';
  write(HEADLINE[lang].toUpperCase(), 600, 0.03, '#c4c7f5', middle + 0.09 * unit);
  write(line[lang], 700, 0.058, '#ffffff', middle + 0.17 * unit);
  write(hint[lang], 400, 0.034, '#b8bbdc', middle + 0.235 * unit);
  write(`${line[other]} · ${hint[other]}`, 400, 0.026, '#7f83ab', middle + 0.3 * unit);
  // Measured from the lower edge, unlike the lines above, which hang from `middle`.
  write('Halvana', 500, 0.024, '#5d6187', height - 0.06 * unit);
}
