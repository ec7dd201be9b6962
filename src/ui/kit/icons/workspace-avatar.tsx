// The tile of a workspace, and the one that stands for all services.
import { LayoutGrid } from 'lucide-react';
import type { CSSProperties, ReactNode } from 'react';
import type { Workspace } from '../../../shared/services/workspace';
import { withAlpha } from '../../logic/formatters/color';
import { isWorkspaceIconName } from '../../logic/model/workspace-look';
import { cn } from '../controls/class-names';
import { WorkspaceIcon } from './workspace-icons';

/**
 * Both avatars put their content into the same Tile, which sets shape and size. A workspace brings
 * its own colour as inline style, while the tile for all services takes its colours from theme
 * classes.
 */
type TileProps = { size: number; className?: string; style?: CSSProperties; children: ReactNode };

/**
 * The font size equals the tile's size because WorkspaceIcon measures an emoji in em: at 28, its
 * 0.5em comes to 14px. The given style is spread last, so it wins over these values.
 */
const Tile = ({ size, className, style, children }: TileProps) => (
  <span
    className={cn(
      'inline-flex shrink-0 items-center justify-center rounded-[32%] transition-[background-color,color,box-shadow] duration-200',
      className,
    )}
    style={{ width: size, height: size, fontSize: size, ...style }}
  >
    {children}
  </span>
);

export type WorkspaceAvatarProps = {
  workspace: Pick<Workspace, 'icon' | 'color'>;
  size?: number;
  active?: boolean;
  className?: string;
};

export function WorkspaceAvatar({
  workspace: { icon, color },
  size = 28,
  active = false,
  className,
}: WorkspaceAvatarProps) {
  const tint = isWorkspaceIconName(icon) ? 0.16 : 0.2; // an emoji has its own colours and needs more behind it
  // Active means white on the full colour with a shadow; otherwise the same colour colours the
  // glyph and, at 0.16 or 0.2, the ground behind it.
  const look = active
    ? {
        background: withAlpha(color, 1),
        color: '#ffffff',
        boxShadow: `0 4px 12px -4px ${withAlpha(color, 0.9)}, inset 0 1px 0 rgb(255 255 255 / 0.25)`,
      }
    : { background: withAlpha(color, tint), color };
  return (
    <Tile size={size} className={className} style={look}>
      <WorkspaceIcon icon={icon} />
    </Tile>
  );
}

export const AllWorkspacesAvatar = ({
  size = 28,
  active = false,
  className,
}: Omit<WorkspaceAvatarProps, 'workspace'>) => (
  <Tile
    size={size}
    className={cn(active ? 'bg-accent-fill text-white shadow-mid' : 'bg-pressed text-muted', className)}
  >
    <LayoutGrid aria-hidden strokeWidth={2.2} className="size-1/2" />
  </Tile>
);
