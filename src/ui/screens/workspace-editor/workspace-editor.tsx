// The dialog that makes a workspace or changes one: its name, its look and its services.
import { useState } from 'react';
import { DialogContent, DialogRoot } from '../../kit/dialogs/dialog';
import { updateService } from '../../logic/actions/services';
import { activateWorkspace, addWorkspace, updateWorkspace, type WorkspaceInput } from '../../logic/actions/workspaces';
import {
  closeWorkspaceEditor,
  dialogInput,
  isStillOpen,
  useDialogOpening,
  useIsDialogOpen,
} from '../../logic/dialogs/dialog-store';
import { keepHalfFilled } from '../../logic/dialogs/unsaved-form';
import { toast } from '../../logic/toasts/toast-queue';
import { useAppStore } from '../../state/store/app-store';
import { getTranslator } from '../../texts/ui-translator';
import { WorkspaceForm } from './workspace-form';
import { type MemberChoices, resolveMoves } from './workspace-rules';

export function WorkspaceEditor() {
  const open = useIsDialogOpen('workspaceEditor');
  const opening = useDialogOpening('workspaceEditor');
  return (
    // A new one each time: what opens last lies on top, also when an earlier form is still open below the settings.
    <DialogRoot key={opening} open={open} onOpenChange={(isOpen) => !isOpen && closeWorkspaceEditor()}>
      <DialogContent
        data-testid="workspace-editor"
        onInteractOutside={keepHalfFilled('workspaceEditor')}
        onEscapeKeyDown={keepHalfFilled('workspaceEditor')}
      >
        <EditorContent />
      </DialogContent>
    </DialogRoot>
  );
}

function EditorContent() {
  const opening = useDialogOpening('workspaceEditor');
  const [wanted] = useState(() => dialogInput('workspaceEditor'));
  const [edited] = useState(() => useAppStore.getState().workspaces.find((known) => known.id === wanted?.id));

  /** The user may have closed this editor meanwhile, and opened it again for another workspace. */
  function closeOwn(): boolean {
    const isOwn = isStillOpen('workspaceEditor', opening);
    if (isOwn) closeWorkspaceEditor();
    return isOwn;
  }

  async function create(input: WorkspaceInput, members: MemberChoices) {
    const serviceIds = [...members].filter(([, isMember]) => isMember).map(([serviceId]) => serviceId);
    const workspace = await addWorkspace(input, serviceIds);
    if (!workspace) return;
    toast.success(getTranslator().t('workspaces.editor.created', { name: workspace.name }));
    if (closeOwn()) await activateWorkspace(workspace.id);
  }

  async function change(workspaceId: string, input: WorkspaceInput, members: MemberChoices) {
    if (!(await updateWorkspace(workspaceId, input))) return;
    const moves = resolveMoves(useAppStore.getState().services, members, workspaceId);
    let areAllMoved = true; // one that cannot move has said so, and does not stop the others
    for (const move of moves) {
      areAllMoved = (await updateService(move.id, { workspaceId: move.workspaceId })) && areAllMoved;
    }
    if (areAllMoved) toast.success(getTranslator().t('workspaces.editor.saved'));
    closeOwn();
  }

  return (
    <WorkspaceForm
      edited={edited}
      assigned={wanted?.assign ?? null}
      onSubmit={(input, members) => (edited ? change(edited.id, input, members) : create(input, members))}
    />
  );
}
