// Which services name a profile as their own, and how that is changed.
import { useState } from 'react';
import { updateService } from '../../../../logic/actions/services';
import { useAppStore } from '../../../../state/store/app-store';

const explicitAssignees = (profileId: string | null): ReadonlySet<string> =>
  new Set(
    useAppStore
      .getState()
      .services.flatMap(({ id, networkProfileId: own }) => (own !== null && own === profileId ? [id] : [])),
  );

/** Answers whether all is as wanted. A failure has shown a toast; the person may also have kept a page as it was. */
async function applyAssignments(profileId: string, before: ReadonlySet<string>, after: ReadonlySet<string>) {
  const changed = [...new Set([...after, ...before])].filter((id) => before.has(id) !== after.has(id));
  for (const id of changed) await updateService(id, { networkProfileId: after.has(id) ? profileId : null });
  const now = explicitAssignees(profileId);
  return changed.every((id) => now.has(id) === after.has(id));
}

/** `profileId` is null for a profile that is still being made. */
export function useAssignments(profileId: string | null) {
  const [initial] = useState(() => explicitAssignees(profileId));
  const [checked, setChecked] = useState(initial);
  return {
    checked,
    toggle: (id: string) =>
      setChecked(new Set(checked.has(id) ? [...checked].filter((other) => other !== id) : [...checked, id])),
    apply: (savedId: string) => applyAssignments(savedId, initial, checked),
  };
}
