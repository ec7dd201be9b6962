// What a screen hands to the unlock pad.
import type { ReactNode } from 'react';
import type { BiometricKind, LockMethod } from '../../../../../shared/privacy/lock-status';
import type { UnlockResult } from './unlock-result';

/** Of several pads on screen, the one in the latest of these layers gets the keys. */
export const SURFACE_LAYERS = ['panel', 'fullscreen', 'dialog'] as const;
export type SurfaceLayer = (typeof SURFACE_LAYERS)[number];

export type SubmitKind = 'auto' | 'manual';
export type BiometricOutcome = { ok: true } | { ok: false; message: string | null; declined: boolean };

export type BiometricPadOption = {
  kind: BiometricKind | null;
  run: () => Promise<BiometricOutcome>;
  /** When the pad prompts by itself: once for each lock of the application, or right after a click on a service. */
  auto: 'never' | 'app' | 'service';
  /** Names this occasion; once it is declined, the pad no longer prompts for it by itself. */
  episode: string;
};

export type UnlockSurfaceProps = {
  layer: SurfaceLayer;
  /** A scrolling page of its own, a cover of its container, or a part of a dialog's body. */
  frame: 'screen' | 'fill' | 'inline';
  method: LockMethod;
  /** The pad never knows whether a secret is right: this asks the core. */
  onSubmit: (secret: string, kind: SubmitKind) => Promise<UnlockResult>;
  onSuccess?: () => void;
  biometric?: BiometricPadOption | null;
  /** Draws the logo or icon above the title. */
  head?: (sizePx: number) => ReactNode;
  title?: string;
  titleLevel?: 1 | 2 | 3;
  subtitle?: string;
  note?: string | null;
  /** Shown where there is room for it. */
  footer?: ReactNode;
  /** Offers the help for a forgotten secret. */
  forgot?: boolean;
  backdrop?: boolean;
};
