// Which services may use microphone and camera, as the core remembers it.
import type { ListedMediaPermission, RevokeResult } from '../../../../../../shared/services/media-permission';
import { getBridge } from '../../../../../state/bridge/bridge';
import { createUiStore } from '../../../../../state/store/ui-store';

export type MediaKindChoice = 'audio' | 'video' | 'all';
/** `target` is a service, or "all". */
export type Revoke = { readonly target: string; readonly kind: MediaKindChoice };

export const useMediaPermissions = createUiStore<{
  status: 'idle' | 'loading' | 'ready' | 'error';
  entries: readonly ListedMediaPermission[];
  /** Under way now. */
  revoking: Revoke | null;
}>({ status: 'idle', entries: [], revoking: null });

let latestLoad = 0;

/** A list that was shown once stays when a later load fails. */
export async function loadMediaPermissions() {
  const load = ++latestLoad;
  const { getState, setState } = useMediaPermissions;
  if (getState().status !== 'ready') setState({ status: 'loading' });
  try {
    const listed = await getBridge().invoke('media:permissions:list');
    const entries = [...listed].sort((a, b) => a.serviceName.localeCompare(b.serviceName));
    if (load === latestLoad) setState({ status: 'ready', entries });
  } catch {
    if (load === latestLoad && getState().status !== 'ready') setState({ status: 'error' });
  }
}

/** Fails when the core refuses. With `reload`, what the services capture now ends too. */
export async function revokeMediaPermission(revoke: Revoke, reload: boolean): Promise<RevokeResult> {
  useMediaPermissions.setState({ revoking: revoke });
  try {
    return await getBridge().invoke(
      'media:permissions:revoke',
      revoke.target,
      revoke.kind,
      ...(reload ? [{ reload }] : []),
    );
  } finally {
    useMediaPermissions.setState({ revoking: null });
    void loadMediaPermissions();
  }
}
