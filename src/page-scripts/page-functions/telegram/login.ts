// Whether somebody is signed in. The page keeps both its faces in the document, so only what is visible counts.
import type { LoginState } from '../../../shared/assistant/page-operations';
import type { TelegramSelectors } from '../../../shared/assistant/telegram-page';
import { oneVisible } from '../common/find';

export function loginNow(sel: TelegramSelectors): LoginState {
  if (oneVisible(sel.auth)) return 'logged_out';
  return oneVisible(sel.app) ? 'logged_in' : 'loading';
}
