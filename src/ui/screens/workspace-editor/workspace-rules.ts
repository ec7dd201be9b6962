// The rules of the workspace editor: what may be saved, and which services change their workspace.
import { codePointLength } from '../../../shared/base/identifiers';
import type { ServiceInstance } from '../../../shared/services/service';
import { isSingleEmoji, MAX_WORKSPACE_NAME_CHARS } from '../../../shared/services/workspace';
import type { WorkspaceInput } from '../../logic/actions/workspaces';
import { isWorkspaceIconName } from '../../logic/model/workspace-look';

export type WorkspaceProblems = { name?: 'nameRequired' | 'nameTooLong'; icon?: 'iconInvalid' };

/** Colours come from the palette, or from the workspace itself, so they are always right. */
export function validateWorkspace({ name, icon }: Pick<WorkspaceInput, 'name' | 'icon'>): WorkspaceProblems {
  const length = codePointLength(name.trim());
  return {
    ...(length === 0 && { name: 'nameRequired' }),
    ...(length > MAX_WORKSPACE_NAME_CHARS && { name: 'nameTooLong' }),
    ...(!isWorkspaceIconName(icon) && !isSingleEmoji(icon) && { icon: 'iconInvalid' }),
  };
}

/** Of several pasted characters only the first counts. */
export function firstGrapheme(text: string): string {
  const [first] = new Intl.Segmenter().segment(text.trim());
  return first?.segment ?? '';
}

/** What the user ticked or unticked, by service. Whatever else changes meanwhile stays as it is. */
export type MemberChoices = ReadonlyMap<string, boolean>;

export const isMember = (
  { id, workspaceId }: Pick<ServiceInstance, 'id' | 'workspaceId'>,
  choices: MemberChoices,
  editedId: string | undefined,
) => choices.get(id) ?? (editedId !== undefined && workspaceId === editedId);

/** The services that have to move, with where to. */
export const resolveMoves = (
  services: readonly Pick<ServiceInstance, 'id' | 'workspaceId'>[],
  choices: MemberChoices,
  editedId: string,
) =>
  services
    .filter((service) => isMember(service, choices, editedId) !== (service.workspaceId === editedId))
    .map((service) => ({ id: service.id, workspaceId: service.workspaceId === editedId ? null : editedId }));
