// Who keeps the assistant off for the moment. The link to the hub gives it its effect.
import { createEvent } from '../../../shared/base/event';
import type { Logger } from '../../base/logging/log';

export function createAiHold(log: Logger) {
  const sources = new Set<string>();
  const changed = createEvent<void>((err) => log.error('pendengar penahan AI gagal', { err }));
  const aiHeld = () => sources.size > 0;

  return Object.freeze({
    aiHeld,
    onAiHoldChange: changed.on,
    setAiHold(source: string, isHeld: boolean) {
      const wasHeld = aiHeld();
      if (isHeld) sources.add(source);
      else sources.delete(source);
      if (aiHeld() !== wasHeld) changed.emit();
    },
  });
}
