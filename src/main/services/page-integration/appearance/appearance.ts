// Gives each service's page the look, script and languages that the user chose in the service's settings. The browser
// it says it is belongs to the views themselves.
import type { Page, Session } from '../../../../host/api';
import { errName } from '../../../../shared/base/error-name';
import { listAcceptedLanguages } from '../../../../shared/services/accept-language';
import type { ServiceInstance } from '../../../../shared/services/service';
import { createQuietLog } from '../../../base/limits/quiet-log';
import type { Logger } from '../../../base/logging/log';
import type { Timers } from '../../../base/timing/timers';
import type { FeatureHook } from '../../views/hooks/feature-hook';
import type { DebuggerLease } from '../debugger/page-connection';
import type { SharedDebugger } from '../debugger/shared-debugger';
import { wrapCustomScript } from './custom-code';
import { FORCED_DARK } from './forced-dark';
import { createPageStyle, type PageStyle } from './page-style';

export type AppearanceDeps = {
  /** The user's style and script never reach another site that the page has gone to. */
  isOwnPage: (serviceId: string, address: string) => boolean;
  pageDebugger: SharedDebugger;
  timers: Pick<Timers, 'monotonicMs'>;
  log: Logger;
};
/**
 * What is held for a service's open page. `dark` is null while no debugger lease is held.
 */
type Look = { readonly page: Page; readonly style: PageStyle; dark: DebuggerLease | null };

export function createAppearance({ isOwnPage, pageDebugger, timers, log }: AppearanceDeps) {
  const quietLog = createQuietLog(log, timers.monotonicMs);
  const looks = new Map<string, Look>();

  // On a foreign address the empty style is shown, which also takes away one that is still there.
  function showStyle({ id, appearance }: ServiceInstance, { page, style }: Look) {
    style.show(isOwnPage(id, page.url) ? appearance.customCss : '');
  }

  // Nothing waits for the script. The wrapper reports what the script throws while running to the
  // page's console, so the warning here is for failures outside it.
  function runScript({ id, appearance }: ServiceInstance, page: Page) {
    const script = wrapCustomScript(appearance.customJs);
    if (script === '' || !isOwnPage(id, page.url)) return;
    page.mainFrame?.run(script).catch((error: unknown) => {
      quietLog.warn(`script:${id}`, 'JS kustom gagal dijalankan', { id, error: errName(error) });
    });
  }

  function showDark({ appearance }: ServiceInstance, look: Look) {
    if (appearance.forceDark) {
      // Keeps a lease that is already held, so calling this again after an unrelated change does
      // not take a second one.
      look.dark ??= pageDebugger.use(look.page, 'appearance', FORCED_DARK, log);
      return;
    }
    void look.dark?.release();
    // Without this the next switch to dark would find the released lease and keep it.
    look.dark = null;
  }

  /** For all requests of the service's storage session, its popups' too. */
  function tellLanguages({ id, appearance: { acceptLanguage } }: ServiceInstance, session: Session) {
    // Null means two things here: in the setting, that the user chose nothing, and in the result,
    // that the text is not valid. Both end in an empty list, so the session does not keep the
    // languages of an earlier setting, but only the second is warned about.
    const languages = acceptLanguage === null ? [] : listAcceptedLanguages(acceptLanguage);
    if (languages === null) log.warn('Accept-Language layanan tidak valid; diabaikan', { id });
    session.setLanguages(languages ?? []);
  }

  // May be called for a service without a page, or twice for the same one: the entry is gone after
  // the first call and the rest does nothing.
  function forgetPage(id: string) {
    const look = looks.get(id);
    looks.delete(id);
    look?.style.stop();
    void look?.dark?.release();
  }

  const viewHook: FeatureHook = {
    name: 'appearance',
    onSession: ({ instance, session }) => tellLanguages(instance, session),
    onView({ instance, page }) {
      const { id } = instance;
      // Lets go of an earlier page of the same service. Once its entry is overwritten, nobody
      // could end its listener or release its lease.
      forgetPage(id);
      const onFailed = (error: unknown) =>
        quietLog.warn(`style:${id}`, 'CSS kustom gagal disuntikkan', { id, error: errName(error) });
      const look: Look = { page, style: createPageStyle({ page, onFailed }), dark: null };
      looks.set(id, look);
      showDark(instance, look);
      return look.dark?.refresh(); // the first document must not flash up white
    },
    onDomReady({ instance, page }) {
      const look = looks.get(instance.id);
      // An event from a page that has since been replaced must not put anything into the new one.
      if (look?.page !== page) return;
      showStyle(instance, look);
      runScript(instance, page);
      void look.dark?.refresh(); // another process may show this document
    },
    onInstanceChanged(previous, next, context) {
      // Dark and style are brought up to date in the open page. Languages are told even when no
      // page is open, as long as there is a context with a session.
      const [was, is] = [previous.appearance, next.appearance];
      const look = looks.get(next.id);
      if (look) {
        showDark(next, look);
        showStyle(next, look);
      }
      const isLanguageNew = is.acceptLanguage !== was.acceptLanguage;
      if (isLanguageNew && context) tellLanguages(next, context.session);
      // True asks for the page to be loaded again. Languages only reach the site with new
      // requests, and a script that has run cannot be taken back.
      return isLanguageNew || is.customJs !== was.customJs;
    },
    onViewDestroyed: forgetPage,
    onInstanceRemoved: forgetPage,
  };
  return Object.freeze({ viewHook });
}
