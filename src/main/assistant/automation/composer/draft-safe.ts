// Holds the person's own draft, sealed on the disk, while a message is typed in its place. When everything dies
// meanwhile, the next start finds it here, and gives it back.
import * as v from 'valibot';
import { attempt } from '../../../../shared/base/attempt';
import type { Logger } from '../../../base/logging/log';
import type { createSealedFile } from '../../../services/sessions/sealed-file';

const KEPT_MS = 7 * 86_400_000;

const TargetSchema = v.variant('kind', [
  v.object({ kind: v.literal('phone'), digits: v.string() }),
  v.object({ kind: v.literal('username'), username: v.string() }),
  v.object({ kind: v.literal('name'), name: v.string() }),
]);
const HeldDraftSchema = v.object({
  commandId: v.string(),
  serviceId: v.string(),
  target: TargetSchema,
  draft: v.string(),
  /** The message that was typed: what stands of it in the chat is not the person's. */
  text: v.string(),
  at: v.number(),
});
export type HeldDraft = v.InferOutput<typeof HeldDraftSchema>;

export type DraftSafeDeps = {
  file: Pick<ReturnType<typeof createSealedFile>, 'exists' | 'read' | 'seal' | 'write' | 'remove'>;
  now: () => number;
  log: Logger;
};
export type DraftSafe = ReturnType<typeof createDraftSafe>;

export function createDraftSafe({ file, now, log }: DraftSafeDeps) {
  let held: HeldDraft[] | null = null;

  function read(): HeldDraft[] {
    const found = file.exists() ? file.read() : null;
    if (!found || 'problem' in found) return [];
    const isFresh = ({ at }: HeldDraft) => at > now() - KEPT_MS;
    return attempt(
      () => v.parse(v.array(HeldDraftSchema), JSON.parse(found.text)).filter(isFresh),
      () => [],
    );
  }
  function list(): readonly HeldDraft[] {
    held ??= read();
    return held;
  }

  /** Without a keyring nothing is written, and the message is sent all the same. */
  function save(next: HeldDraft[]) {
    held = next;
    attempt(
      () => (next.length > 0 ? file.write(file.seal(JSON.stringify(next))) : file.remove()),
      (err) => log.warn('draf pengguna tidak bisa disimpan selama AI mengetik', { err }),
    );
  }
  const others = (commandId: string) => list().filter((one) => one.commandId !== commandId);

  return Object.freeze({
    list,
    keep: (draft: Omit<HeldDraft, 'at'>) => save([...others(draft.commandId), { ...draft, at: now() }]),
    forget: (commandId: string) => save(others(commandId)),
    /** Throws when the file is still there. */
    erase() {
      held = [];
      file.remove();
    },
  });
}
