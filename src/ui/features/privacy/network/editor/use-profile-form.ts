// The state of the editor: its draft, which errors show, and its test and save.
import { useState } from 'react';
import type { NetworkProfile } from '../../../../../shared/privacy/network-profile';
import { afterPress } from '../../../../kit/controls/after-press';
import { useRunning } from '../../../../kit/controls/use-running';
import { useTranslator } from '../../../../texts/ui-translator';
import { createNetworkProfile, testNetworkDraft, testNetworkProfile, updateNetworkProfile } from '../network-actions';
import { useConnectionTest } from '../test-button';
import { type DraftField, type DraftProblem, validateProfileDraft } from './draft-check';
import type { DraftForm } from './form-field';
import { draftOf, isConnectionChanged, type ProfileEditorRequest } from './profile-draft';

/**
 * Keeps the editor's draft in local state and validates it on every render, so `errors` and
 * `input` match what the fields hold. A field's error stays hidden until that field was left or
 * the form was submitted. Edits go through `change`, which also drops the save error and the test
 * result, since both spoke of the draft before the edit. While `input` is null, testing and saving
 * only reveal the errors.
 */
export function useProfileForm(request: ProfileEditorRequest, onSaved: (profile: NetworkProfile) => Promise<void>) {
  const { t } = useTranslator();
  const { profile } = request;
  // Computed on the first render only, so it stays the baseline for comparisons. A later request
  // does not reset the draft; that takes a new mount.
  const [initial] = useState(() => draftOf(request));
  const [draft, setDraft] = useState(initial);
  const [leftFields, setLeftFields] = useState<readonly DraftField[]>([]);
  const [isSubmitted, setIsSubmitted] = useState(false);
  const [saveError, setSaveError] = useState<string | null>(null);
  const [running, run] = useRunning<'save'>();
  const test = useConnectionTest();
  const { errors, input } = validateProfileDraft(draft);
  // A new profile always counts as changed, because there is no stored one to test by its id.
  const isChanged = !profile || isConnectionChanged(draft, initial);

  const textOf = (problem: DraftProblem) =>
    typeof problem === 'string'
      ? t(`network.editor.errors.${problem}`)
      : t(`network.editor.wg.${problem.code}`, { line: problem.line ?? '', key: problem.key ?? '' });

  const form: DraftForm = {
    draft,
    change(patch) {
      setDraft((before) => ({ ...before, ...patch }));
      setSaveError(null);
      test.clear();
    },
    field(name) {
      const problem = isSubmitted || leftFields.includes(name) ? errors[name] : undefined;
      return {
        error: problem && textOf(problem),
        onLeave: () => afterPress(() => setLeftFields((left) => [...left, name])),
      };
    },
  };

  return {
    form,
    test,
    saveError,
    isChanged,
    isSaving: running !== null,
    needsFixing: isSubmitted && input === null,
    startsAdvanced: initial.bypass !== '' || initial.timezone !== null || initial.acceptLanguage !== null,
    startTest() {
      if (!input) return setIsSubmitted(true);
      // An unchanged profile is tested as stored. A changed one sends its input with the id it is
      // based on, or null when it is new.
      void test.run(() => (isChanged ? testNetworkDraft(input, profile?.id ?? null) : testNetworkProfile(profile.id)));
    },
    save() {
      // Set before the check below, so that a refused save still shows its errors.
      setIsSubmitted(true);
      if (!input || running) return;
      setSaveError(null);
      void run('save', async () => {
        const saved = await (profile ? updateNetworkProfile(profile.id, input) : createNetworkProfile(input));
        if (saved.ok) await onSaved(saved.value);
        else setSaveError(saved.error);
      });
    },
  };
}
