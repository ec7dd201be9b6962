// Plays the native pages of the services: a drawn page lies over the content area, exactly where the page says, and
// takes the pointer away from everything below it. That shows whether an overlay really makes it give way.
import type { ServiceInstance } from '../../shared/services/service';

type Bounds = { x: number; y: number; width: number; height: number };

/** A page with a header in the service's colour and a few lines of chat. */
function paint(canvas: HTMLCanvasElement, { name }: ServiceInstance, color: string) {
  const { width, height } = canvas;
  const context = canvas.getContext('2d')!;
  context.fillStyle = '#f4f5f7';
  context.fillRect(0, 0, width, height);
  context.fillStyle = color;
  context.fillRect(0, 0, width, 56);
  context.fillStyle = '#ffffff';
  context.font = '600 18px system-ui';
  context.fillText(name, 20, 34);
  for (let y = 84, row = 0; y < height - 60; y += 60, row++) {
    context.fillStyle = row % 2 ? color : '#ffffff';
    context.globalAlpha = row % 2 ? 0.25 : 1;
    context.beginPath();
    context.roundRect(row % 2 ? width * 0.45 : 20, y, width * 0.5 - 20, 44, 12);
    context.fill();
    context.globalAlpha = 1;
  }
}

export function createStandInViews() {
  const canvas = document.createElement('canvas');
  canvas.dataset['testid'] = 'stand-in-view';
  canvas.style.cssText = 'position:fixed;z-index:2147483647;border-radius:10px';
  canvas.hidden = true;

  return Object.freeze({
    /** Null hides the page. */
    show(service: ServiceInstance | null, color: string, bounds: Bounds | null) {
      canvas.hidden = !service || !bounds;
      if (!service || !bounds) return;
      if (!canvas.isConnected) document.body.append(canvas);
      canvas.width = bounds.width;
      canvas.height = bounds.height;
      canvas.style.left = `${bounds.x}px`;
      canvas.style.top = `${bounds.y}px`;
      paint(canvas, service, color);
    },
    /** Of any service, also of one that is not shown. */
    picture(service: ServiceInstance, color: string, bounds: Bounds): string {
      const copy = document.createElement('canvas');
      copy.width = bounds.width;
      copy.height = bounds.height;
      paint(copy, service, color);
      return copy.toDataURL('image/jpeg', 0.86);
    },
  });
}
