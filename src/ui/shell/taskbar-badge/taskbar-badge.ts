// The number on the application's button in the Windows taskbar. The core has no text to draw with, so the page does it.
const SIZE_PX = 32;
const TEXT_SIZES_PX = [22, 18, 13]; // by the number of characters

export function taskbarBadgeText(count: number): { text: string; fontSizePx: number } | null {
  const whole = Math.floor(count);
  if (!Number.isFinite(whole) || whole < 1) return null;
  const text = whole > 99 ? '99+' : String(whole);
  return { text, fontSizePx: TEXT_SIZES_PX[text.length - 1]! };
}

/** As a PNG in a data address; null when there is nothing to show. */
export function TaskbarBadge(count: number, canvas: HTMLCanvasElement): string | null {
  const label = taskbarBadgeText(count);
  const context = label && canvas.getContext('2d');
  if (!label || !context) return null;
  const middle = SIZE_PX / 2;
  canvas.width = SIZE_PX; // also clears it
  canvas.height = SIZE_PX;
  context.fillStyle = '#e11d48';
  context.beginPath();
  context.arc(middle, middle, middle, 0, 2 * Math.PI);
  context.fill();
  context.fillStyle = '#ffffff';
  context.font = `700 ${label.fontSizePx}px "Inter Variable", "Segoe UI", system-ui, sans-serif`;
  context.textAlign = 'center';
  context.textBaseline = 'middle';
  context.fillText(label.text, middle, middle + 1); // digits seem to sit too high otherwise
  return canvas.toDataURL('image/png');
}
