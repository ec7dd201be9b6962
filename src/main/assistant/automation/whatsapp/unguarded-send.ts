// A send without a ticket of the send guard: no evidence, no pace, and a number is opened by its address.
import type { AutomationContext, SendRequest } from '../adapter';
import { AutomationError } from '../errors';
import type { PageDriver } from '../page-driver';
import { ensureApp } from './ensure-app';
import { openByName } from './open-by-name';
import { openTargetByPhone } from './open-by-phone';
import { sendInChat } from './send-in-chat';

export async function sendUnguarded(
  driver: PageDriver,
  { target, text, progress }: SendRequest,
  ctx: AutomationContext,
) {
  if (target.kind === 'username') throw new AutomationError('invalid_payload', 'WhatsApp butuh nomor telepon tujuan');
  const open = (own: AutomationContext) =>
    target.kind === 'name'
      ? openByName(driver, target.name, own, 'send')
      : openTargetByPhone(driver, target.digits, own, true);
  await ensureApp(driver, ctx);
  const onFire = progress && (() => (progress.fired = true));
  const onRisk = progress && (() => (progress.risky = true));
  return sendInChat(driver, { state: await open(ctx), text, reopen: open, onFire, onRisk }, ctx);
}
