// The form of the workspace editor.
import { type FormEvent, type ReactNode, useEffect, useId, useRef, useState } from 'react';
import { MAX_WORKSPACE_NAME_CHARS, MAX_WORKSPACES, type Workspace } from '../../../shared/services/workspace';
import { afterPress } from '../../kit/controls/after-press';
import { Button } from '../../kit/controls/button';
import { Callout } from '../../kit/controls/callout';
import { Spinner } from '../../kit/controls/spinner';
import { TextInput } from '../../kit/controls/text-input';
import { DialogBody, DialogDescription, DialogFooter, DialogHeader, DialogTitle } from '../../kit/dialogs/dialog';
import { WorkspaceAvatar } from '../../kit/icons/workspace-avatar';
import type { WorkspaceInput } from '../../logic/actions/workspaces';
import { closeWorkspaceEditor } from '../../logic/dialogs/dialog-store';
import { useUnsavedForm } from '../../logic/dialogs/unsaved-form';
import { suggestWorkspaceColor } from '../../logic/model/workspace-look';
import { useAppStore } from '../../state/store/app-store';
import { useTranslator } from '../../texts/ui-translator';
import { ColorChoice } from './color-choice';
import { IconChoice } from './icon-choice';
import { MemberList } from './member-list';
import { type MemberChoices, validateWorkspace } from './workspace-rules';

const FIRST_ICON = 'briefcase';

export type WorkspaceFormProps = {
  /** Without one the form makes a new workspace. */
  edited: Workspace | undefined;
  /** A service that starts out in the new workspace. */
  assigned: string | null;
  /** Settles once all is done; a refusal leaves the form as it is. */
  onSubmit: (input: WorkspaceInput, members: MemberChoices) => Promise<void>;
};

export function WorkspaceForm({ edited, assigned, onSubmit }: WorkspaceFormProps) {
  const { t } = useTranslator();
  const [initial] = useState(() => ({
    name: edited?.name ?? '',
    icon: edited?.icon ?? FIRST_ICON,
    color: edited?.color.toLowerCase() ?? suggestWorkspaceColor(useAppStore.getState().workspaces),
    members: new Map(assigned === null ? [] : [[assigned, true]]) as MemberChoices,
  }));
  const [name, setName] = useState(initial.name);
  const [icon, setIcon] = useState(initial.icon);
  const [color, setColor] = useState(initial.color);
  const [members, setMembers] = useState(initial.members);
  useUnsavedForm(
    'workspaceEditor',
    name !== initial.name || icon !== initial.icon || color !== initial.color || members !== initial.members,
  );
  const [isNameLeft, setIsNameLeft] = useState(false);
  const [attempts, setAttempts] = useState(0);
  const [isBusy, setIsBusy] = useState(false);
  const isFull = useAppStore(({ workspaces }) => workspaces.length >= MAX_WORKSPACES) && !edited;
  const form = useRef<HTMLFormElement>(null);
  const nameId = useId();

  const problems = validateWorkspace({ name, icon });
  const nameProblem = attempts > 0 || isNameLeft ? problems.name : undefined;
  const iconProblem = attempts > 0 ? problems.icon : undefined;

  useEffect(() => {
    if (attempts > 0) form.current?.querySelector<HTMLElement>('[aria-invalid=true]')?.focus();
  }, [attempts]);

  async function submit(event: FormEvent) {
    event.preventDefault();
    if (isBusy || isFull) return;
    if (problems.name || problems.icon) return setAttempts(attempts + 1);
    setIsBusy(true);
    await onSubmit({ name: name.trim(), icon, color }, members);
    setIsBusy(false);
  }

  return (
    <form ref={form} className="flex min-h-0 flex-1 flex-col" noValidate onSubmit={submit}>
      <DialogHeader>
        <DialogTitle>{t(edited ? 'workspaces.editor.editTitle' : 'workspaces.editor.createTitle')}</DialogTitle>
        <DialogDescription>{t('workspaces.editor.description')}</DialogDescription>
      </DialogHeader>
      <DialogBody className="flex flex-col gap-5 pt-0.5">
        {isFull && (
          <Callout tone="warning" live>
            {t('workspaces.editor.limit')}
          </Callout>
        )}
        <div className="flex gap-4">
          <WorkspaceAvatar workspace={{ icon, color }} size={52} active className="mt-1.5" />
          <div className="min-w-0 flex-1">
            <label htmlFor={nameId} className="mb-1.5 block font-medium text-body-sm">
              {t('workspaces.editor.name')}
            </label>
            <TextInput
              id={nameId}
              value={name}
              maxLength={MAX_WORKSPACE_NAME_CHARS}
              placeholder={t('workspaces.editor.namePlaceholder')}
              aria-invalid={nameProblem !== undefined}
              aria-describedby={`${nameId}-problem`}
              onChange={(event) => setName(event.target.value)}
              // An empty name is only asked for on submit: whoever picks the icon first has done nothing wrong.
              onBlur={() => name !== '' && afterPress(() => setIsNameLeft(true))}
            />
            <Problem id={`${nameId}-problem`}>{nameProblem && t(`workspaces.editor.${nameProblem}`)}</Problem>
          </div>
        </div>
        <IconChoice
          icon={icon}
          color={color}
          onChange={setIcon}
          problem={iconProblem && t(`workspaces.editor.${iconProblem}`)}
        />
        <ColorChoice color={color} onChange={setColor} />
        <MemberList editedId={edited?.id} choices={members} onChange={setMembers} />
      </DialogBody>
      <DialogFooter>
        <Button onClick={closeWorkspaceEditor}>{t('common.cancel')}</Button>
        <Button type="submit" variant="primary" disabled={isBusy || isFull} aria-busy={isBusy}>
          {isBusy && <Spinner />}
          {t(edited ? 'workspaces.editor.save' : 'workspaces.editor.create')}
        </Button>
      </DialogFooter>
    </form>
  );
}

const Problem = ({ id, children }: { id: string; children: ReactNode }) =>
  children && (
    <p id={id} role="alert" className="mt-1.5 text-caption text-danger">
      {children}
    </p>
  );
