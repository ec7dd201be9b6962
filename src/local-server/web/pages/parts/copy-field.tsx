// A value that a person takes elsewhere.
import { useState } from 'react';
import { Button } from '../../../../ui/kit/controls/button';
import { copyToClipboard } from '../../../../ui/kit/controls/clipboard';
import { texts } from '../texts/texts';

export function CopyField({ label, value, hint }: { label: string; value: string; hint?: string }) {
  const [copied, setCopied] = useState<string | null>(null);
  return (
    <div className="flex flex-col gap-1.5">
      <span className="font-medium">{label}</span>
      <div className="flex items-center gap-2 rounded-md border border-line bg-sunken py-1 pr-1 pl-3">
        <output aria-label={label} className="min-w-0 flex-1 select-all break-all font-mono">
          {value}
        </output>
        <Button size="xs" onClick={async () => (await copyToClipboard(value)) && setCopied(value)}>
          {copied === value ? texts.common.copied : texts.common.copy}
        </Button>
      </div>
      {hint && <p className="text-caption text-muted">{hint}</p>}
    </div>
  );
}
