// Copies texts, and remembers for a moment which one it was.
import { useEffect, useState } from 'react';
import { copyToClipboard } from './clipboard';

const COPIED_MS = 1_800;

/** `copy` answers whether the text is on the clipboard; one that is not gets no mark. */
export function useCopyMark() {
  // An object of its own for each copy, so that the same text again begins the moment anew.
  const [copied, setCopied] = useState<{ text: string } | null>(null);
  useEffect(() => {
    if (copied === null) return;
    const timer = setTimeout(() => setCopied(null), COPIED_MS);
    return () => clearTimeout(timer);
  }, [copied]);

  async function copy(text: string): Promise<boolean> {
    const isDone = await copyToClipboard(text);
    if (isDone) setCopied({ text });
    return isDone;
  }

  return [copied?.text ?? null, copy] as const;
}
