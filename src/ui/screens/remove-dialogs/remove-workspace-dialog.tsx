// Asks before a workspace is deleted, and where its services go.
import { CircleDashed } from 'lucide-react';
import { useEffect, useId, useState } from 'react';
import { SelectField } from '../../kit/controls/select-field';
import { ConfirmDialog } from '../../kit/dialogs/confirm-dialog';
import { useLastKnown } from '../../kit/dialogs/use-last-known';
import { WorkspaceAvatar } from '../../kit/icons/workspace-avatar';
import { removeWorkspace } from '../../logic/actions/workspaces';
import { closeWorkspaceRemove, useDialogInput } from '../../logic/dialogs/dialog-store';
import { useAppStore } from '../../state/store/app-store';
import { useTranslator } from '../../texts/ui-translator';

/**
 * The select works with strings, so an empty one stands for "no workspace". It turns into null
 * when the removal is confirmed.
 */
const NO_WORKSPACE = '';

export function RemoveWorkspaceDialog() {
  const { t } = useTranslator();
  const id = useDialogInput('workspaceRemove')?.id ?? null;
  // Decided by the base list, while the dialog's open state follows the shown list. A workspace
  // that is missing only from the shown list hides the question but keeps its id, so the question
  // returns if the workspace does.
  const isGone = useAppStore(({ workspacesBase }) => id !== null && !workspacesBase.some((known) => known.id === id));
  const workspace = useAppStore(({ workspaces }) => workspaces.find((known) => known.id === id));
  const shown = useLastKnown(workspace);
  // Counts by the last known workspace, so the choice of a target does not lose its workspace
  // while the dialog closes.
  const serviceCount = useAppStore(
    ({ services }) => services.filter((service) => service.workspaceId === shown?.id).length,
  );
  const [target, setTarget] = useState(NO_WORKSPACE);

  useEffect(() => {
    if (isGone) closeWorkspaceRemove();
  }, [isGone]);
  useEffect(() => {
    // The component stays mounted between questions, so the choice has to be reset once the dialog
    // has no id. Otherwise the next question would start with the old target, which might even be
    // the workspace that is now to be deleted.
    if (id === null) setTarget(NO_WORKSPACE);
  }, [id]);

  return (
    <ConfirmDialog
      open={workspace !== undefined}
      onOpenChange={(isOpen) => !isOpen && closeWorkspaceRemove()}
      title={t('workspaces.removeDialog.title', { name: shown?.name })}
      description={t('workspaces.removeDialog.body')}
      confirmLabel={t('workspaces.removeDialog.confirm')}
      onConfirm={() => workspace !== undefined && removeWorkspace(workspace.id, target || null)}
      testId="remove-workspace"
    >
      {shown && serviceCount > 0 && (
        <TargetChoice workspaceId={shown.id} serviceCount={serviceCount} value={target} onChange={setTarget} />
      )}
    </ConfirmDialog>
  );
}

type TargetChoiceProps = {
  workspaceId: string;
  serviceCount: number;
  value: string;
  onChange: (workspaceId: string) => void;
};

/**
 * Asks where the services go. It is shown only if the workspace has some; without it the target
 * stays empty and the removal gets null.
 */
function TargetChoice({ workspaceId, serviceCount, value, onChange }: TargetChoiceProps) {
  const { t, tp } = useTranslator();
  // Ties the paragraph to the select as its accessible name, since a paragraph does not label a
  // control by itself.
  const labelId = useId();
  const workspaces = useAppStore((state) => state.workspaces);
  // Leaves out the workspace that is being deleted, as its services cannot move there. If it is
  // the only one, the second group is dropped and "none" is the sole option.
  const others = workspaces
    .filter(({ id }) => id !== workspaceId)
    .map((other) => ({ value: other.id, label: other.name, icon: <WorkspaceAvatar workspace={other} size={18} /> }));
  return (
    <>
      <p id={labelId} className="mb-1.5 font-medium text-body-sm">
        {t('workspaces.removeDialog.moveLabel')}{' '}
        <span className="font-normal text-muted">({tp('workspaces.services', serviceCount)})</span>
      </p>
      <SelectField
        ariaLabelledBy={labelId}
        value={value}
        onChange={onChange}
        groups={[
          { options: [{ value: NO_WORKSPACE, label: t('workspaces.moveToNone'), icon: <CircleDashed aria-hidden /> }] },
          ...(others.length > 0 ? [{ options: others }] : []),
        ]}
      />
    </>
  );
}
