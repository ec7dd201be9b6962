// Brings WhatsApp Web to its chat list.
import type { WhatsAppPageState } from '../../../../shared/assistant/whatsapp-operations';
import { type AutomationContext, isUnderHome } from '../adapter';
import type { PageDriver } from '../page-driver';
import { stepTimeout } from '../waits';
import { notLoggedInError } from './failures';
import { noteState, waitState } from './page-calls';

const LOAD_MS = 45_000;
const START_MS = 40_000;

export async function ensureApp(driver: PageDriver, ctx: AutomationContext) {
  ctx.diag?.step('ensure_app');
  if (!isUnderHome(driver.url(), ctx.homeUrl)) await loadPage(driver, ctx.homeUrl, ctx);
  const hasStarted = ({ login }: WhatsAppPageState) => login !== 'loading';
  const state = noteState(await waitState(driver, ctx, hasStarted, START_MS, 'whatsAppNotLoaded'), ctx);
  if (state.login === 'logged_in') return state;
  ctx.diag?.step('detect_login');
  throw notLoggedInError();
}

export const loadPage = (driver: PageDriver, url: string, ctx: AutomationContext) =>
  driver.navigate(url, { timeoutMs: stepTimeout(ctx, LOAD_MS), signal: ctx.signal });
