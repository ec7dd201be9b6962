// The icons that a workspace can have: a glyph by its name, or an emoji.
import {
  Bot,
  Briefcase,
  Building,
  Camera,
  Code,
  Coffee,
  Flame,
  Folder,
  Gamepad2,
  Globe,
  GraduationCap,
  Headphones,
  Heart,
  House,
  Landmark,
  Leaf,
  type LucideIcon,
  Megaphone,
  MessageCircle,
  Music,
  Palette,
  Plane,
  Rocket,
  Shield,
  ShoppingBag,
  Sparkles,
  Star,
  Store,
  User,
  Users,
  Wallet,
  Zap,
} from 'lucide-react';
import { isWorkspaceIconName } from '../../logic/model/workspace-look';
import { cn } from '../controls/class-names';

/** Offered in the editor, in this order. */
const OFFERED = {
  folder: Folder,
  briefcase: Briefcase,
  house: House,
  user: User,
  users: Users,
  heart: Heart,
  star: Star,
  rocket: Rocket,
  'shopping-bag': ShoppingBag,
  store: Store,
  megaphone: Megaphone,
  headphones: Headphones,
  code: Code,
  'graduation-cap': GraduationCap,
  'gamepad-2': Gamepad2,
  plane: Plane,
  coffee: Coffee,
  music: Music,
  camera: Camera,
  palette: Palette,
  globe: Globe,
  zap: Zap,
  flame: Flame,
  leaf: Leaf,
  building: Building,
  landmark: Landmark,
  'message-circle': MessageCircle,
  sparkles: Sparkles,
  bot: Bot,
  shield: Shield,
  wallet: Wallet,
} satisfies Record<string, LucideIcon>;

export type WorkspaceIconName = keyof typeof OFFERED;
export const WORKSPACE_ICON_NAMES = Object.keys(OFFERED) as readonly WorkspaceIconName[];

export const WORKSPACE_EMOJIS = [
  '💼',
  '🏠',
  '👥',
  '🛍️',
  '💬',
  '📣',
  '🎧',
  '💻',
  '🎓',
  '🎮',
  '✈️',
  '☕',
  '❤️',
  '⭐',
  '🚀',
  '🌿',
] as const;

/** Two names that are no longer offered may still be stored. */
const GLYPHS = new Map<string, LucideIcon>([...Object.entries(OFFERED), ['home', House], ['building-2', Building]]);

export const workspaceGlyph = (name: string): LucideIcon => GLYPHS.get(name) ?? Folder;

/** Sized by what it stands in: a glyph by the box, an emoji by the font. */
export function WorkspaceIcon({ icon, className }: { icon: string; className?: string }) {
  if (!isWorkspaceIconName(icon)) {
    return (
      <span aria-hidden className={cn('text-[0.5em] leading-none', className)}>
        {icon}
      </span>
    );
  }
  const Glyph = workspaceGlyph(icon);
  return <Glyph aria-hidden strokeWidth={2.1} className={cn('size-[52%]', className)} />;
}
