// Colours, type sizes, corners and shadows.
import { ACCENTS } from '../../shared/app/accents';
import { Row } from './row';

const BACKGROUNDS = ['bg-frame', 'bg-canvas', 'bg-surface', 'bg-surface-hover', 'bg-raised', 'bg-sunken'];
const TINTS = ['bg-hover', 'bg-pressed', 'bg-selected', 'bg-accent-soft', 'bg-info-soft', 'bg-success-soft'];
const TYPES = ['text-display', 'text-headline', 'text-title', 'text-subtitle', 'text-body', 'text-body-sm'];
const SMALL = ['text-caption', 'text-micro'];
const SHADOWS = ['shadow-low', 'shadow-mid', 'shadow-menu', 'shadow-dialog'];

export const TokenSection = () => (
  <>
    <div className="grid grid-cols-6 gap-3">
      {[...BACKGROUNDS, ...TINTS].map((background) => (
        <div key={background} className={`rounded-lg border border-line p-3 ${background}`}>
          <p className="font-medium text-body-sm text-foreground">{background.slice(3)}</p>
          <p className="text-caption text-muted">muted</p>
          <p className="text-caption text-subtle">subtle</p>
          <p className="text-accent-text text-caption">accent</p>
        </div>
      ))}
    </div>
    <Row label="accents">
      {ACCENTS.map((accent) => (
        <span key={accent} data-accent={accent} className="flex items-center gap-1 text-caption">
          <span className="size-6 rounded-full bg-accent" />
          <span className="rounded-md bg-accent-fill px-2 py-1 font-medium text-white">{accent}</span>
          <span className="rounded-md bg-accent-soft px-2 py-1 text-accent-text">soft</span>
          <span className="rounded-md bg-selected px-2 py-1 text-subtle">selected</span>
        </span>
      ))}
    </Row>
    <div className="flex flex-col gap-1">
      {[...TYPES, ...SMALL].map((type) => (
        <p key={type} className={type}>
          {type.slice(5)} · Semua percakapan Anda dalam satu jendela
        </p>
      ))}
    </div>
    <div className="flex gap-6 py-3">
      {SHADOWS.map((shadow) => (
        <div key={shadow} className={`flex h-20 w-40 items-center justify-center rounded-xl bg-raised ${shadow}`}>
          <span className="text-caption text-muted">{shadow}</span>
        </div>
      ))}
    </div>
  </>
);
