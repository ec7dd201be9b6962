// Copies a text and shows for a moment that it did.
import { Check, Copy } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';
import { toast } from '../../logic/toasts/toast-queue';
import { useTranslator } from '../../texts/ui-translator';
import { Button, type ButtonProps } from '../controls/button';
import { copyToClipboard } from '../controls/clipboard';

const COPIED_MS = 1_800;

export type CopyButtonProps = Pick<ButtonProps, 'variant' | 'size'> & {
  text: string;
  label?: string;
  copiedLabel?: string;
  onCopied?: () => void;
  testId?: string;
};

export function CopyButton({
  text,
  label,
  copiedLabel,
  onCopied,
  testId,
  variant = 'secondary',
  size = 'sm',
}: CopyButtonProps) {
  const { t } = useTranslator();
  const [isCopied, setIsCopied] = useState(false);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(() => () => clearTimeout(timer.current), []);

  async function copy() {
    if (!(await copyToClipboard(text))) {
      toast.error(t('toast.copyFailed'));
      return;
    }
    setIsCopied(true);
    clearTimeout(timer.current);
    timer.current = setTimeout(() => setIsCopied(false), COPIED_MS);
    onCopied?.();
  }

  return (
    <Button variant={variant} size={size} data-copied={isCopied} data-testid={testId} onClick={copy}>
      {isCopied ? <Check aria-hidden className="text-success" /> : <Copy aria-hidden />}
      {isCopied ? (copiedLabel ?? t('common.copied')) : (label ?? t('common.copy'))}
    </Button>
  );
}
