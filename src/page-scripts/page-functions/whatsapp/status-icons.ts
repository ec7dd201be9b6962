// What the icons beside an own message say. Their names change often, but keep their words.
import type { SendStatus } from '../../../shared/assistant/page-operations';
import type { WhatsAppSelectors } from '../../../shared/assistant/whatsapp-selectors';
import { all } from '../common/find';

const STATUS_WORDS: Array<[SendStatus, RegExp]> = [
  ['error', /^(?:error|alert|fail|failed)$/],
  ['pending', /^(?:time|clock|schedule|hourglass|pending|wait)$/],
  ['sent', /^(?:check|dblcheck|tick|ack|deliver|delivered|read|sent|done|played)$/],
];

export function statusOfNames(names: Array<string | null>): SendStatus {
  const words = names.flatMap((name) => (name ?? '').toLowerCase().split(/[-_\s]+/));
  return STATUS_WORDS.find(([, pattern]) => words.some((word) => pattern.test(word)))?.[0] ?? 'unknown';
}

export const statusInside = (sel: WhatsAppSelectors, root: Element) =>
  statusOfNames(
    all(sel.statusIcon, root).map(
      (icon) => icon.getAttribute('data-icon') || (icon.localName === 'title' ? icon.textContent : null),
    ),
  );
