// Small rows of the chat's dialogs and panels.
import { type ReactNode, useId } from 'react';
import type { HvChatFailure } from '../../../../shared/chat/chat-result';
import { Switch } from '../../../kit/controls/switch';
import { useHvChatTranslator } from '../../../texts/chat/chat-translator';
import { chatErrorText } from '../store/error-text';

/**
 * Supplies the small building blocks that dialogs and panels share, from a labelled switch to the
 * line that reports a failure. None of them keeps state: values arrive as props and a change of
 * the switch goes straight to the caller.
 */
export type SwitchRowProps = { checked: boolean; onChange: (isOn: boolean) => void; label: string; hint?: string };

export function SwitchRow({ checked, onChange, label, hint }: SwitchRowProps) {
  // Unique to each row, so several switches can stand on one page. The hint's id is built from it,
  // and the switch refers to that id only when there is a hint to find.
  const id = useId();
  return (
    <div className="flex items-center gap-4">
      <div className="min-w-0 flex-1">
        <label htmlFor={id} className="font-medium text-body-sm">
          {label}
        </label>
        {hint && (
          <p id={`${id}-hint`} className="text-caption text-muted">
            {hint}
          </p>
        )}
      </div>
      <Switch id={id} checked={checked} onCheckedChange={onChange} aria-describedby={hint ? `${id}-hint` : undefined} />
    </div>
  );
}

export const KeyValueRow = ({ label, value }: { label: ReactNode; value: ReactNode }) => (
  <p className="flex justify-between gap-4 text-body-sm">
    <span className="text-muted">{label}</span>
    <b className="font-semibold">{value}</b>
  </p>
);

export const SectionHead = ({ children }: { children: ReactNode }) => (
  <h3 className="font-semibold text-body-sm">{children}</h3>
);

/**
 * With an id, a control elsewhere can name this text in its aria-describedby, as the button for
 * the security page does.
 */
export const Hint = ({ id, children }: { id?: string; children: ReactNode }) => (
  <p id={id} className="text-caption text-muted">
    {children}
  </p>
);

/** Says what went wrong last. */
export function DialogFailure({ failure }: { failure: HvChatFailure | null }) {
  const translator = useHvChatTranslator();
  if (!failure) return null;
  return (
    <p role="alert" className="text-body-sm text-danger">
      {chatErrorText(translator, failure)}
    </p>
  );
}
