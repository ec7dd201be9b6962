// The mark of HV Chat: the ribbon of the brand, without its tile.

import { cn } from '../../../kit/controls/class-names';
import { LogoMark } from '../../../kit/icons/brand-mark';

export type BrandRibbonProps = { size?: number; dots?: boolean; className?: string };

export const BrandRibbon = ({ size = 40, dots = true, className }: BrandRibbonProps) => (
  <LogoMark variant="mark" size={size} className={cn(!dots && '[&_.hv-mark-dot]:hidden', className)} />
);
