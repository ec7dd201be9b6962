// A sentence with a shortcut in it: "Press {keys} to search".
import { KeyCaps } from './key-caps';

export type KeysTemplateProps = { template: string; keys: readonly string[]; testId?: string };

export function KeysTemplate({ template, keys, testId }: KeysTemplateProps) {
  const [before = '', after] = template.split('{keys}', 2);
  if (after === undefined) return <span data-testid={testId}>{template}</span>;
  return (
    <span data-testid={testId} className="inline-flex flex-wrap items-center gap-1.5">
      {before.trim() && <span>{before.trim()}</span>}
      <KeyCaps keys={keys} />
      {after.trim() && <span>{after.trim()}</span>}
    </span>
  );
}
