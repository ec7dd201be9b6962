// A text that changes each second, such as a countdown. A screen reader reads it as it was first, and not each second.
import { type ReactNode, useState } from 'react';

export function RunningText({ children }: { children: ReactNode }) {
  const [first] = useState(children);
  return (
    <>
      <span aria-hidden className="tabular-nums">
        {children}
      </span>
      <span className="sr-only">{first}</span>
    </>
  );
}
