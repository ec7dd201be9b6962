// Team access as the sidebar, the team panel and the team page show it, with the requests that change it.

import type { TeamPinResult } from '../../../shared/sharing/team-contract';
import { getBridge } from '../bridge/bridge';
import { cleanErrorText } from '../bridge/error-text';
import { useAppStore } from '../store/app-store';
import { keepUnchanged } from './keep-unchanged';
import { createAskedResource } from './live-resource';
import { sanitizeTeamStatus, type TeamMembership, type TeamStatus } from './team-status-record';

/**
 * Stands for the open team panel wherever the id of a service is expected: in view leases and for pictures. It begins
 * with a NUL character, which no service id holds.
 */
export const TEAM_PANEL_VIEW_ID = '\0team-panel';

export const teamStatusResource = createAskedResource('team:status', 'team:changed', readTeamStatus);

/** Null while the team is not known here, or for somebody who has left it. */
export const teamMemberName = (memberId: string): string | null =>
  teamStatusResource
    .get()
    .data?.pc.members.find(({ id }) => id === memberId)
    ?.name.trim() || null;

function readTeamStatus(raw: unknown): TeamStatus {
  return keepUnchanged(teamStatusResource.get().data, sanitizeTeamStatus(raw));
}

const NO_MEMBERSHIPS: readonly TeamMembership[] = []; // always the same, so that nothing is drawn again

export const useTeamMemberships = () =>
  teamStatusResource.use(({ data }) => (data?.available && data.signedIn ? data.memberOf : NO_MEMBERSHIPS));
export const useTeamPanel = () => teamStatusResource.use(({ data }) => (data?.available ? data.panel : null));
export const useTeamOwnerActive = () =>
  teamStatusResource.use(
    ({ data }) => !!data?.available && data.signedIn && (data.pc.serverEnabled || data.pc.members.length > 0),
  );

export function isTeamPanelOpen(): boolean {
  const { data } = teamStatusResource.get();
  return !!data?.available && data.panel !== null;
}

/** The service that the person has before them, if any: an open team panel lies over the active one. */
export function useServiceInFront(): string | null {
  const activeId = useAppStore((state) => state.activeId);
  return useTeamPanel() ? null : activeId;
}

type Outcome = { ok: true } | { ok: false; detail: string };

/** For requests that answer the whole new status. */
async function change(request: Promise<unknown>): Promise<Outcome> {
  try {
    teamStatusResource.set(readTeamStatus(await request));
    return { ok: true };
  } catch (error) {
    return { ok: false, detail: cleanErrorText(error) };
  }
}

export const setTeamEnabled = (isEnabled: boolean) => change(getBridge().invoke('team:setEnabled', isEnabled));
export const clearTeamMemberPin = (memberId: string) => change(getBridge().invoke('team:clearMemberPin', memberId));

/** The owner proves with the live-view PIN that the member's PIN may be set. */
export const setTeamMemberPin = (memberId: string, newPin: string, ownerPin: string): Promise<TeamPinResult> =>
  getBridge()
    .invoke('team:setMemberPin', memberId, newPin, ownerPin)
    .catch(() => ({ ok: false, reason: 'unavailable' }));

const ignoreFailure = () => {};
export const closeTeamPanel = () => getBridge().invoke('team:closePanel').then(ignoreFailure, ignoreFailure);
export const refreshTeam = () => getBridge().invoke('team:refresh').then(ignoreFailure, ignoreFailure);
