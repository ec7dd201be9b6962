// Shown until the core's state is there. It fades in late, so that a quick start never shows it.

import { ProgressBar } from '../kit/controls/progress-bar';
import { LogoMark } from '../kit/icons/brand-mark';

export const BootScreen = ({ label }: { label: string }) => (
  <div className="boot-screen flex min-h-0 flex-1 flex-col items-center justify-center gap-8">
    <div className="relative">
      <div className="boot-glow -inset-10 absolute rounded-full" aria-hidden />
      <LogoMark size={64} variant="mark" animation="typing" />
    </div>
    <ProgressBar value={null} label={label} className="h-[3px] w-[132px]" />
  </div>
);
