// Telegram's chats by their title.

import { sameName } from '../../../../shared/assistant/same-name';
import type { TelegramPageState } from '../../../../shared/assistant/telegram-page';
import { openByName as openNamedChat, type Purpose } from '../open-by-name';
import { TELEGRAM_AGENT } from './agent';
import type { TelegramPage } from './page';

/** A stranger can bear the same title, so the row's peer id counts too. */
export const showsRow = ({ chatTitle, peerId }: TelegramPageState, name: string, key: string | null) =>
  sameName(chatTitle, name) && (key === null || peerId === null || key === peerId);

export function openByName({ call, context, driver, goTo, waitState }: TelegramPage, name: string, purpose: Purpose) {
  const shows = (state: TelegramPageState, key: string | null) => showsRow(state, name, key);
  return openNamedChat<TelegramPageState>(
    {
      driver,
      agent: TELEGRAM_AGENT,
      context,
      name,
      state: () => call('state'),
      shows,
      async open(click, key) {
        const state = await call('state');
        if (shows(state, key)) return state;
        // The row's chat would take the place of this one, and of what the person has begun there. The address opens it
        // above.
        const isOpening = state.inUse && key ? await goTo(`#${key}`, 10_000) : await click();
        return isOpening ? waitState((now) => shows(now, key), 10_000, 'chatNotOpened') : null;
      },
    },
    purpose,
  );
}
