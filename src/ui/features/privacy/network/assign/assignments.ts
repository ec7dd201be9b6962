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

/** Answers how many changes failed; each has shown a toast. */
async function applyAssignments(profileId: string, before: ReadonlySet<string>, after: ReadonlySet<string>) {
  let failures = 0;
  for (const id of new Set([...after, ...before])) {
    if (before.has(id) === after.has(id)) continue;
    if (!(await updateService(id, { networkProfileId: after.has(id) ? profileId : null }))) failures++;
  }
  return failures;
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
