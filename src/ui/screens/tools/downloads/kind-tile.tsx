// What kind of file a download is, as a small coloured picture.
import {
  File,
  FileArchive,
  FileText,
  Film,
  Image,
  type LucideIcon,
  Music,
  Presentation,
  Sheet,
  ShieldAlert,
  SquareTerminal,
} from 'lucide-react';
import { cn } from '../../../kit/controls/class-names';
import { withAlpha } from '../../../logic/formatters/color';
import type { DownloadKind } from '../../../logic/formatters/downloads';

/**
 * The Record type makes the compiler ask for an entry whenever a kind is added. Some kinds share a
 * colour, such as audio and slides, or exec and other, so there the icon alone tells them apart.
 */
const LOOKS: Record<DownloadKind, { Icon: LucideIcon; color: string }> = {
  pdf: { Icon: FileText, color: '#ef4444' },
  image: { Icon: Image, color: '#8b5cf6' },
  video: { Icon: Film, color: '#ec4899' },
  audio: { Icon: Music, color: '#f97316' },
  archive: { Icon: FileArchive, color: '#d97706' },
  sheet: { Icon: Sheet, color: '#10b981' },
  slides: { Icon: Presentation, color: '#f97316' },
  doc: { Icon: FileText, color: '#3b82f6' },
  exec: { Icon: SquareTerminal, color: '#64748b' },
  other: { Icon: File, color: '#64748b' },
};

/**
 * The entry's colour paints the icon and, at 0.12 alpha, the tile behind it. The badge is added to
 * the kind's picture and does not replace it, and isPale dims both. The whole tile is hidden from
 * screen readers, so anything it warns of has to be said in text by the row.
 */
export function KindTile({ kind, isProgram, isPale }: { kind: DownloadKind; isProgram: boolean; isPale: boolean }) {
  const { Icon, color } = LOOKS[kind];
  return (
    <span
      aria-hidden
      className={cn('relative flex size-9 shrink-0 items-center justify-center rounded-md', isPale && 'opacity-60')}
      style={{ color, background: withAlpha(color, 0.12) }}
    >
      <Icon className="size-[18px]" />
      {isProgram && (
        <span className="absolute -right-1 -bottom-1 flex size-4 items-center justify-center rounded-full bg-[#d97706] text-white ring-2 ring-raised">
          <ShieldAlert strokeWidth={2.6} className="size-2.5" />
        </span>
      )}
    </span>
  );
}
