// How a notice names the services of a transfer.
import type { TransferText } from './transfer-texts';

export function namesForNotice(text: TransferText, services: readonly { name: string }[]): string {
  const names = services.map(({ name }) => name);
  if (names.length <= 3) return names.join(', ');
  return text('notify.more', { first: names.slice(0, 2).join(', '), count: names.length - 2 });
}
