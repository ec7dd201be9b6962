// Opens the consent dialog for the request that is next.
import { lazy, Suspense, useEffect, useState } from 'react';
import { useConsentQueue } from './consent-queue';
import { watchSendPermissions } from './send-switches';

const ConsentDialog = lazy(async () => ({ default: (await import('./consent-dialog')).ConsentDialog }));

export function SendGuardHost() {
  useEffect(watchSendPermissions, []);
  const request = useConsentQueue(({ requests }) => requests[0]);
  // The last request stays while its dialog closes; each new one starts with an unticked box.
  const [shown, setShown] = useState({ request, opening: 0 });
  if (request && request !== shown.request) setShown({ request, opening: shown.opening + 1 });

  if (!shown.request) return null;
  return (
    <Suspense>
      <ConsentDialog key={shown.opening} request={shown.request} isOpen={request !== undefined} />
    </Suspense>
  );
}
