// Fills the main store from the core and keeps it current. What an event says is newer than any answer that is still on
// its way, so an answer that arrives after an event of its part is dropped.

import { createEndings } from '../../shared/base/endings';
import type { Payload } from '../../shared/bridge/message-types';
import type { UiBridge } from '../../shared/bridge/ui-bridge';
import type { EventChannel } from '../../shared/bridge/ui-messages';
import { toast } from '../logic/toasts/toast-queue';
import { cleanErrorText } from '../state/bridge/error-text';
import { REQUEST_TIMEOUT_MS, retryDelayMs } from '../state/bridge/first-reads';
import { withTimeout } from '../state/bridge/with-timeout';
import { setBooted, setMaximized } from '../state/store/records';
import { getTranslator } from '../texts/ui-translator';
import { assumeLocked } from './lock-watch';
import { LANGUAGE_PARTS, type MirroredPart, OTHER_PARTS } from './mirror';
import { ensureUiLanguage, isUiLanguageReady } from './ui-language';

const LANGUAGE_WAIT_MS = 8_000;

type Taker = (value: unknown) => void;
type Answer = { ok: true; value: unknown } | { ok: false; error: unknown };

export function createCoreState(bridge: UiBridge) {
  const undo = createEndings();
  const news = new Set<MirroredPart>(); // the parts of which an event has told all
  let isDisposed = false;
  let lockTimer: ReturnType<typeof setTimeout> | undefined;
  let lockRetries = 0;
  let hasLockStatus = false;

  /** Listens also when another subscription is refused. */
  function follow<Channel extends EventChannel>(event: Channel, listener: (payload: Payload<Channel>) => void) {
    try {
      undo.add(bridge.on(event, listener));
    } catch (error) {
      console.error(`[boot] gagal berlangganan ${event}`, error);
    }
  }

  async function ask(request: NonNullable<MirroredPart['request']>): Promise<Answer> {
    try {
      return { ok: true, value: await withTimeout(bridge.invoke(request), REQUEST_TIMEOUT_MS) };
    } catch (error) {
      return { ok: false, error };
    }
  }

  const lockPart = OTHER_PARTS.find(({ request }) => request === 'lock:status')!;
  const isLockKnown = () => hasLockStatus || news.has(lockPart);

  function take(part: MirroredPart, value: unknown) {
    if (news.has(part)) return;
    (part.load as Taker)(value);
    if (part === lockPart) hasLockStatus = true;
  }

  function retryLockLater() {
    if (isDisposed || lockTimer !== undefined || news.has(lockPart)) return;
    const delayMs = retryDelayMs(lockRetries++);
    lockTimer = setTimeout(async () => {
      const answer = isLockKnown() ? null : await ask('lock:status');
      lockTimer = undefined;
      if (isDisposed || answer === null) return;
      if (answer.ok) return take(lockPart, answer.value);
      console.warn(`[boot] lock:status gagal lagi: ${cleanErrorText(answer.error)}`);
      retryLockLater();
    }, delayMs);
  }

  /** Answers whether something is missing that the user should hear of. */
  function settle(part: MirroredPart, answer: Answer): boolean {
    try {
      if (!answer.ok) throw answer.error;
      take(part, answer.value);
      return false;
    } catch (error) {
      const line = `[boot] ${part.request} gagal: ${cleanErrorText(error)}`;
      if (part.isOptional) console.warn(line);
      else console.error(line);
    }
    if (part === lockPart && !isLockKnown()) {
      assumeLocked();
      retryLockLater();
    }
    return !part.isOptional;
  }

  const askAll = (parts: readonly MirroredPart[]) =>
    Promise.all(parts.map(async (part) => ({ part, answer: part.request && (await ask(part.request)) })));
  const settleAll = (answers: Awaited<ReturnType<typeof askAll>>) =>
    answers.filter(({ part, answer }) => answer && settle(part, answer)).length;

  function tellOfMissing(missing: number) {
    if (missing === 0) return toast.dismiss('boot-partial');
    const { t } = getTranslator();
    toast.error(t('boot.partialFailure'), undefined, {
      id: 'boot-partial',
      duration: 15_000,
      action: { label: t('common.retry'), onClick: () => void load().ready },
    });
  }

  /** All requests go out at once. `langReady` settles first: then the page can be drawn in the user's language. */
  function load() {
    const language = askAll(LANGUAGE_PARTS).then(settleAll);
    const langReady = language.then(ensureUiLanguage);
    const others = askAll(OTHER_PARTS);
    const maximized = ask('window:isMaximized');

    async function finish() {
      const missing = (await language) + settleAll(await others);
      const isMaximized = await maximized;
      if (isMaximized.ok) setMaximized(isMaximized.value === true); // always the newest: it is asked of the window itself
      if (!isUiLanguageReady()) await withTimeout(ensureUiLanguage(), LANGUAGE_WAIT_MS).catch(() => {});
      setBooted(missing > 0);
      tellOfMissing(missing);
    }
    return { ready: finish(), langReady };
  }

  return Object.freeze({
    follow,
    load,
    start() {
      for (const part of [...LANGUAGE_PARTS, ...OTHER_PARTS]) {
        if (!part.event) continue;
        follow(part.event, (payload: unknown) => {
          if (!part.isAdditive) news.add(part);
          ((part.push ?? part.load) as Taker)(payload);
        });
      }
      follow('window:maximizedChanged', setMaximized);
    },
    stop() {
      isDisposed = true;
      clearTimeout(lockTimer);
      undo.endAll();
    },
  });
}
