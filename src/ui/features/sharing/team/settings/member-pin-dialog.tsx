// Gives a member a PIN for live view on this computer. The owner proves with their own that they may.
import { KeyRound } from 'lucide-react';
import { useState } from 'react';
import { liveViewPinProblem } from '../../../../../shared/sharing/live-view-pin-rule';
import type { TeamPinResult } from '../../../../../shared/sharing/team-contract';
import { Button } from '../../../../kit/controls/button';
import { Spinner } from '../../../../kit/controls/spinner';
import { useRunning } from '../../../../kit/controls/use-running';
import { DialogBody, DialogFooter } from '../../../../kit/dialogs/dialog';
import { MarkedHeader } from '../../../../kit/dialogs/marked-header';
import { ModalDialog } from '../../../../kit/dialogs/modal-dialog';
import { toast } from '../../../../logic/toasts/toast-queue';
import { setTeamMemberPin } from '../../../../state/live-resources/team-status';
import type { TeamMember } from '../../../../state/live-resources/team-status-record';
import { useNow } from '../../../../texts/clocks';
import { formatCountdown } from '../../../../texts/time-format';
import { useTranslator } from '../../../../texts/ui-translator';
import { PinField } from '../../pin-field';
import { type TeamTranslator, useTeamTranslator } from '../team-translator';

/**
 * Takes a new PIN twice and the owner's PIN once, checks them here and then asks the core to store
 * the new one. Problems with the new PIN are shown at its fields, and refusals in one line below
 * all three. Both are kept apart in state, since typing clears the first but not the second. The
 * fields are emptied after success, and after some refusals only those that were at fault.
 */
const EMPTY = { next: '', repeated: '', owner: '' };
/**
 * Counted after the field has dropped all but digits: "12 34 5" becomes "12345", which is five and
 * too short.
 */
const OWNER_PIN_MIN = 6;
/**
 * Each of these has its own text under pinDialog.errors, so a new reason needs an entry here and a
 * text there.
 */
const REFUSALS = [
  'pin_weak',
  'pin_same_as_owner',
  'owner_pin_required',
  'owner_pin_wrong',
  'owner_pin_locked',
  'not_member',
  'throttled',
] as const;

/**
 * Narrows the result to its failed form, which carries the reason and the time for trying again.
 */
type Refusal = TeamPinResult & { ok: false };

/**
 * A reason outside the list gets the "unavailable" text instead of a missing key. When the
 * countdown comes out empty, the word for "soon" takes its place.
 */
export function memberPinErrorText({ t, lang }: TeamTranslator, { reason, retryAt }: Refusal, now: number): string {
  const known = REFUSALS.find((one) => one === reason) ?? 'unavailable';
  return t(`pinDialog.errors.${known}`, { time: formatCountdown(retryAt, now, lang) || t('pinDialog.soon') });
}

type FormProps = { member: TeamMember; name: string; onClose: () => void };

export const MemberPinDialog = ({ isOpen, ...form }: FormProps & { isOpen: boolean }) => (
  <ModalDialog open={isOpen} onOpenChange={form.onClose} size="sm">
    <MemberPinForm {...form} />
  </ModalDialog>
);

function MemberPinForm({ member, name, onClose }: FormProps) {
  const translator = useTeamTranslator();
  const { t } = translator;
  const cancelLabel = useTranslator().t('common.cancel');
  // Passed to the refusal's text, so that its countdown moves on while the dialog stays open.
  const now = useNow();
  const [fields, setFields] = useState(EMPTY);
  const [problem, setProblem] = useState<'format' | 'weak' | 'mismatch' | null>(null);
  // "owner" is set here before any request, when the owner's PIN is too short; the other values
  // are answers to a request.
  const [refusal, setRefusal] = useState<Refusal | 'owner' | null>(null);
  const [running, run] = useRunning<'save'>();
  // Blanks just the named fields: "next" and "repeated" become empty while the owner's PIN stays
  // as typed.
  const clear = (...names: Array<keyof typeof EMPTY>) =>
    setFields((before) => ({ ...before, ...Object.fromEntries(names.map((field) => [field, ''])) }));

  const field = (key: keyof typeof EMPTY) => ({
    name: key,
    value: fields[key],
    onChange(value: string) {
      setFields((before) => ({ ...before, [key]: value }));
      // A problem only ever concerns the first two fields, so typing the owner's PIN leaves it
      // standing.
      if (key !== 'owner') setProblem(null);
    },
  });

  async function save() {
    // A submit during a running save ends here, before it could clear the refusal or send a second
    // request.
    if (running) return;
    setRefusal(null);
    // The rule for the PIN goes first, and the repetition is compared only when the PIN itself
    // passes. A PIN that breaks the rule and differs from its repetition is therefore reported for
    // the rule.
    const found = liveViewPinProblem(fields.next) ?? (fields.next === fields.repeated ? null : 'mismatch');
    setProblem(found);
    if (found) return;
    // Checked last, so the owner's PIN is asked for only once the new one is in order. No request
    // is sent.
    if (fields.owner.length < OWNER_PIN_MIN) return setRefusal('owner');

    const result = await run('save', () => setTeamMemberPin(member.id, fields.next, fields.owner));
    if (result.ok) {
      // Takes the PINs out of the state before the dialog is told to close.
      setFields(EMPTY);
      toast.success(t('settings.saved', { name }));
      return onClose();
    }
    // The new PIN stays, so only the owner's has to be typed again.
    if (result.reason === 'owner_pin_wrong') clear('owner');
    // Here the owner's PIN stays, and both entries of the new one go, since the repetition would
    // no longer match.
    if (result.reason === 'pin_weak' || result.reason === 'pin_same_as_owner') clear('next', 'repeated');
    setRefusal(result);
  }

  return (
    <form
      className="flex min-h-0 flex-col"
      onSubmit={(event) => {
        // Without this the browser would submit the form itself and load the page anew.
        event.preventDefault();
        void save();
      }}
    >
      <MarkedHeader
        Icon={KeyRound}
        title={t('pinDialog.title', { name })}
        description={t('pinDialog.body', { name })}
      />
      <DialogBody className="flex flex-col gap-3 pt-1">
        <PinField
          {...field('next')}
          label={t('pinDialog.pin')}
          hint={t('pinDialog.pinHint')}
          problem={problem && problem !== 'mismatch' ? t(`pinDialog.${problem}`) : null}
          isFirst
        />
        <PinField
          {...field('repeated')}
          label={t('pinDialog.confirm')}
          problem={problem === 'mismatch' ? t('pinDialog.mismatch') : null}
        />
        <PinField {...field('owner')} label={t('pinDialog.ownerPin')} hint={t('pinDialog.ownerPinHint')} />
        {refusal && (
          <p role="alert" className="text-body-sm text-danger">
            {refusal === 'owner' ? t('pinDialog.ownerRequired') : memberPinErrorText(translator, refusal, now)}
          </p>
        )}
      </DialogBody>
      <DialogFooter>
        <Button variant="ghost" disabled={running !== null} onClick={onClose}>
          {cancelLabel}
        </Button>
        <Button type="submit" variant="primary" disabled={running !== null}>
          {running && <Spinner />}
          {t('pinDialog.save')}
        </Button>
      </DialogFooter>
    </form>
  );
}
