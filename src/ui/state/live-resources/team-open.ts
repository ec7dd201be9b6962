// Opens a service that a team shares. Where the app lock guards anything, the first opening for an account asks for
// the lock's PIN: what others share deserves the same protection as the user's own services.
import type { TeamOpenRequest } from '../../../shared/sharing/team-dashboard';
import { getBridge } from '../bridge/bridge';
import { cleanErrorText } from '../bridge/error-text';
import { useAppStore } from '../store/app-store';
import { createUiStore } from '../store/ui-store';
import { accountStatusResource, signedInAccountId } from './account-status';

export type TeamOpenResult = { ok: true } | { ok: false; detail: string };

/** `pending` waits for the PIN; `opening` is the team whose request runs. */
export const teamOpenStore = createUiStore<{
  pending: { req: TeamOpenRequest; external: boolean } | null;
  opening: string | null;
}>({ pending: null, opening: null });

let provenAccountId: string | null = null;

function needsPin(): boolean {
  const { lock, settings } = useAppStore.getState();
  if (!lock.configured || provenAccountId === signedInAccountId()) return false;
  return settings.lock.app || (lock.protectedServices ?? settings.lock.services).length > 0;
}

/** The core forgets the proof with the sign-in, also when the same person comes back. */
export const forgetTeamPinWithAccount = () =>
  accountStatusResource.store.subscribe(({ data }) => {
    if (data?.phase !== 'signed_in' || data.account?.id !== provenAccountId) provenAccountId = null;
  });

export async function sendTeamOpen(req: TeamOpenRequest, external: boolean, pin?: string): Promise<TeamOpenResult> {
  teamOpenStore.setState({ opening: req.teamId });
  const options = { ...(pin !== undefined && { pin }), ...(external && { external: true }) };
  try {
    await getBridge().invoke('team:open', req, ...(Object.keys(options).length > 0 ? [options] : []));
    if (pin !== undefined) provenAccountId = signedInAccountId();
    return { ok: true };
  } catch (error) {
    return { ok: false, detail: cleanErrorText(error) };
  } finally {
    // A newer opening of another team keeps its mark.
    teamOpenStore.setState((state) => (state.opening === req.teamId ? { opening: null } : state));
  }
}

/** Answers "pin" when a dialog must ask first; it then confirms or cancels. */
export async function openTeamItem(
  req: TeamOpenRequest,
  { external = false }: { external?: boolean } = {},
): Promise<TeamOpenResult | 'pin'> {
  if (!needsPin()) return sendTeamOpen(req, external);
  teamOpenStore.setState({ pending: { req: { ...req }, external } });
  return 'pin';
}

/** After a wrong PIN the opening still waits, for another try. */
export async function submitTeamOpenPin(pin: string): Promise<TeamOpenResult> {
  const { pending } = teamOpenStore.getState();
  if (!pending) return { ok: false, detail: '' };
  const result = await sendTeamOpen(pending.req, pending.external, pin);
  if (result.ok) teamOpenStore.setState((state) => (state.pending === pending ? { pending: null } : state));
  return result;
}

export const cancelTeamOpenPin = () => teamOpenStore.setState({ pending: null });
