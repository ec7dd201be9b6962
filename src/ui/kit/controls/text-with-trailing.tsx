// A text followed by a small element (an icon, an info tip) that never stands alone on a new line.
import type { ReactNode } from 'react';

export function TextWithTrailing({ text, trailing }: { text: string; trailing: ReactNode }) {
  const lastSpace = text.lastIndexOf(' ');
  const start = lastSpace > 0 ? text.slice(0, lastSpace + 1) : '';
  return (
    <>
      {start}
      <span className="inline-flex items-center gap-1 whitespace-nowrap">
        {text.slice(start.length)}
        {trailing}
      </span>
    </>
  );
}
