// One entry of a list, with a button that takes it away for good after a second press.
import { type ReactNode, useState } from 'react';
import { Button } from '../../../../ui/kit/controls/button';
import { holdEarlyPresses } from '../../../../ui/kit/controls/early-presses';
import { texts } from '../texts/texts';
import { useAction } from '../use-action';
import { RefusalNote } from './refusal-note';

export type RemovableRowProps = {
  name: string;
  children: ReactNode;
  label: string;
  confirmLabel: string;
  onRemove: () => Promise<unknown>;
};

export function RemovableRow({ name, children, label, confirmLabel, onRemove }: RemovableRowProps) {
  const [isAsking, setIsAsking] = useState(false);
  const { run, isBusy, refused } = useAction();
  return (
    <li className="flex flex-col gap-2 py-3">
      <div className="flex items-center gap-2">
        <div className="min-w-0 flex-1">
          <p className="truncate font-medium">{name}</p>
          <p className="flex flex-wrap items-center gap-x-1.5 text-caption text-muted">{children}</p>
        </div>
        <div ref={holdEarlyPresses} className="flex items-center gap-2">
          {/* The first button keeps its place in the tree, and with it the focus. */}
          <Button
            size="sm"
            variant={isAsking ? 'danger' : 'secondary'}
            aria-disabled={isBusy}
            onClick={() => (isAsking ? run(onRemove) : setIsAsking(true))}
          >
            {isAsking ? confirmLabel : label}
          </Button>
          {isAsking && (
            <Button size="sm" variant="ghost" onClick={() => setIsAsking(false)}>
              {texts.common.cancel}
            </Button>
          )}
        </div>
      </div>
      <RefusalNote refused={refused} />
    </li>
  );
}
