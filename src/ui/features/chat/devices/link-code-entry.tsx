// Takes the code that a new device shows.
import { TriangleAlert } from 'lucide-react';
import { type FormEvent, useId, useLayoutEffect, useRef, useState } from 'react';
import type { HvChatFailure } from '../../../../shared/chat/chat-result';
import { Button } from '../../../kit/controls/button';
import { TextInput } from '../../../kit/controls/text-input';
import { useHvChatTranslator } from '../../../texts/chat/chat-translator';
import { DialogFailure } from '../pieces/form-rows';
import { useSlotInvoke, useStillCurrent } from '../store/account-slot';
import { openChatDialog } from '../store/notices';
import { editLinkCode, formatLinkCode, type LinkCodeInput, linkCodeHint, linkCodeProblem } from './link-code';

/**
 * Only the digits and the stray mark are kept as state; the text in the field is made from them in
 * each render. Digits "12345" are shown as "1234 5", so the caret has to be placed by hand after
 * each edit.
 */
export function LinkCodeEntry() {
  const translator = useHvChatTranslator();
  const { t } = translator;
  const invoke = useSlotInvoke();
  const isStillCurrent = useStillCurrent();
  const id = useId();
  const field = useRef<HTMLInputElement>(null);
  // A ref and not state, so that noting the place causes no render of its own. The change handler
  // sets it and the layout effect uses it up.
  const caret = useRef<number | null>(null);
  const [input, setInput] = useState<LinkCodeInput>({ digits: '', stray: false });
  const [isBusy, setIsBusy] = useState(false);
  const [failure, setFailure] = useState<HvChatFailure | null>(null);
  // Twenty digits are enough even when other text came with them; the form then adds a warning but
  // can still be sent.
  const isComplete = linkCodeProblem(input) === null;
  const hint = linkCodeHint(translator, input);

  // Runs after each render and before the browser paints, so the caret is not seen jumping to the
  // end of the regrouped text.
  useLayoutEffect(() => {
    const place = caret.current;
    // Used once. Without this, a later render, such as one for `isBusy`, would pull the caret back
    // to an old place.
    caret.current = null;
    if (place !== null && document.activeElement === field.current) field.current?.setSelectionRange(place, place);
  });

  // Sends the code in its grouped form and, on success, opens the approval dialog with that same
  // code. Nothing is approved here.
  async function preview(event: FormEvent) {
    event.preventDefault();
    // The same condition as on the button, checked again for any other way to submit, so that two
    // requests never overlap.
    if (!isComplete || isBusy) return;
    const code = formatLinkCode(input.digits);
    setIsBusy(true);
    setFailure(null);
    const answer = await invoke('linkPreview', { code });
    // When the entry is no longer current, the answer is dropped: it sets no state and opens no
    // dialog.
    if (!isStillCurrent()) return;
    setIsBusy(false);
    if (answer.ok) openChatDialog({ type: 'linkApprove', code, preview: answer.value });
    else setFailure(answer);
  }

  return (
    <form onSubmit={preview} className="flex flex-col gap-2">
      <p className="flex gap-2 text-caption text-warning">
        <TriangleAlert aria-hidden className="mt-px size-3.5 shrink-0" />
        {t('settings.linkWarn')}
      </p>
      <div className="flex gap-2">
        <TextInput
          ref={field}
          dir="ltr"
          inputMode="numeric"
          autoComplete="off"
          aria-label={t('settings.linkCode')}
          aria-describedby={id}
          aria-invalid={hint.isProblem || undefined}
          placeholder="0000 0000 0000 0000 0000"
          value={formatLinkCode(input.digits)}
          onChange={({ target, nativeEvent }) => {
            // React types the native event too broadly, hence the cast. editLinkCode needs the
            // input type to tell Delete from Backspace when only a space has gone.
            const { inputType } = nativeEvent as InputEvent;
            const edit = editLinkCode(input.digits, target.value, target.selectionStart, inputType);
            // Must be set before the render that setInput causes. `edit.input` is a new object
            // each time, so that render comes even if the digits are the same.
            caret.current = edit.caret;
            setInput(edit.input);
            // An earlier failure belongs to the code as it was before this edit.
            setFailure(null);
          }}
          className="font-mono tabular-nums"
        />
        <Button type="submit" variant="primary" disabled={!isComplete || isBusy}>
          {t('settings.linkNext')}
        </Button>
      </div>
      <p
        id={id}
        role={hint.isProblem ? 'alert' : undefined}
        className={hint.isProblem ? 'text-caption text-danger' : 'text-caption text-muted'}
      >
        {hint.text}
      </p>
      {input.stray && isComplete && (
        <p role="alert" className="text-caption text-warning">
          {t('settings.linkPasted')}
        </p>
      )}
      <DialogFailure failure={failure} />
    </form>
  );
}
