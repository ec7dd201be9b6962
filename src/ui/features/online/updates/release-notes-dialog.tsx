// Shows what is new in a version.
import { Sparkles } from 'lucide-react';
import { useRef } from 'react';
import { Button } from '../../../kit/controls/button';
import { cn } from '../../../kit/controls/class-names';
import { DialogBody, DialogFooter } from '../../../kit/dialogs/dialog';
import { MarkedHeader } from '../../../kit/dialogs/marked-header';
import { ModalDialog } from '../../../kit/dialogs/modal-dialog';
import { createUiStore } from '../../../state/store/ui-store';
import { useTranslator } from '../../../texts/ui-translator';
import { releaseNotesFor } from './release-notes';
import { useUpdatesTranslator } from './update-words';

const useReleaseNotesStore = createUiStore<{ version: string | null }>({ version: null });
export const showReleaseNotes = (version: string) => useReleaseNotesStore.setState({ version });
const close = () => useReleaseNotesStore.setState({ version: null });

export const useReleaseNotes = (version: string | null | undefined) => releaseNotesFor(version, useTranslator().lang);

export function ReleaseNotesList({ notes, isCompact = false }: { notes: readonly string[]; isCompact?: boolean }) {
  const { t } = useUpdatesTranslator();
  return (
    <ul
      aria-label={t('notes.section')}
      className={cn('flex flex-col', isCompact ? 'gap-1.5 text-caption text-muted' : 'gap-2.5 text-body-sm')}
    >
      {notes.map((note) => (
        <li key={note} className="flex gap-2.5">
          <span aria-hidden className="mt-[0.55em] size-1.5 shrink-0 rounded-full bg-accent" />
          {note}
        </li>
      ))}
    </ul>
  );
}

export function ReleaseNotesDialog() {
  const { t } = useUpdatesTranslator();
  const { version: wanted } = useReleaseNotesStore();
  const last = useRef(wanted); // the text stays while the dialog closes
  if (wanted !== null) last.current = wanted;
  const version = last.current ?? '';
  const notes = useReleaseNotes(version);
  return (
    <ModalDialog open={wanted !== null && notes.length > 0} onOpenChange={close} size="sm" testId="release-notes">
      <MarkedHeader Icon={Sparkles} title={t('notes.title', { version })} description={t('notes.section')} />
      <DialogBody>
        <ReleaseNotesList notes={notes} />
      </DialogBody>
      <DialogFooter>
        <Button variant="primary" onClick={close}>
          {t('notes.close')}
        </Button>
      </DialogFooter>
    </ModalDialog>
  );
}
