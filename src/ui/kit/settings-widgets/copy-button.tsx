// Copies a text and shows for a moment that it did.
import { Check, Copy } from 'lucide-react';
import { toast } from '../../logic/toasts/toast-queue';
import { useTranslator } from '../../texts/ui-translator';
import { Button, type ButtonProps } from '../controls/button';
import { useCopyMark } from '../controls/use-copy-mark';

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
  const [copied, copyText] = useCopyMark();
  const isCopied = copied !== null;

  async function copy() {
    if (await copyText(text)) onCopied?.();
    else toast.error(t('toast.copyFailed'));
  }

  return (
    <Button variant={variant} size={size} data-copied={isCopied} data-testid={testId} onClick={copy}>
      {isCopied ? <Check aria-hidden className="text-success" /> : <Copy aria-hidden />}
      {isCopied ? (copiedLabel ?? t('common.copied')) : (label ?? t('common.copy'))}
    </Button>
  );
}
