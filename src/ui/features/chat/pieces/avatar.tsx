// The round sign of a person or a group. What it stands beside carries the name.
import { UsersRound } from 'lucide-react';
import { monogramOf } from '../format/chat-names';

export type AvatarProps = {
  name?: string;
  /** A colour, normally `hueOf` an id. */
  ring?: string;
  size?: number;
  group?: boolean;
};

export function Avatar({ name = '', ring, size = 44, group = false }: AvatarProps) {
  const width = size >= 56 ? 2 : 1.5;
  return (
    <span
      aria-hidden
      className="inline-flex shrink-0 select-none items-center justify-center rounded-full bg-raised font-semibold text-muted leading-none"
      style={{
        width: size,
        height: size,
        fontSize: Math.max(9, Math.round(size * 0.32)),
        boxShadow: ring && `inset 0 0 0 ${width}px ${ring}`,
      }}
    >
      {group ? <UsersRound size={Math.round(size * 0.42)} /> : monogramOf(name)}
    </span>
  );
}
