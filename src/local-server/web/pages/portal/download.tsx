// The newest release, for whoever has none yet or could not update.
import { useEffect, useState } from 'react';
import { Button } from '../../../../ui/kit/controls/button';
import type { ReleaseView } from '../../contract';
import { LoneCard } from '../parts/page';
import { RefusalNote } from '../parts/refusal-note';
import { ask } from '../server';
import { texts } from '../texts/texts';
import { useAction } from '../use-action';

export function Download() {
  const [newest, setNewest] = useState<ReleaseView | null>();
  const { run, refused } = useAction();
  useEffect(() => {
    void run(async () => setNewest(await ask('release')));
  }, [run]);

  return (
    <LoneCard title={texts.download.title}>
      <RefusalNote refused={refused} />
      {newest === null && <p className="text-body">{texts.download.none}</p>}
      {newest && (
        <>
          <p className="text-body">{texts.download.howTo}</p>
          <Button asChild variant="primary">
            {/* A name without a version stays the same after updates. */}
            <a href={`/desktop/${newest.file}`} download="Halvana.AppImage">
              {texts.download.submit(newest.version)}
            </a>
          </Button>
        </>
      )}
    </LoneCard>
  );
}
