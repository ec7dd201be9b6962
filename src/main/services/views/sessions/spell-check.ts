// Spell checking in the languages that the user chose, as far as the browser has them.
import type { Session } from '../../../../host/api';
import type { ViewsDeps } from '../views-deps';

/** For "en-US": the language itself, else "en", else any other kind of English. */
export function chooseSpellLanguages(offered: readonly string[], wanted: readonly string[]): string[] {
  const find = (test: (language: string) => boolean) => offered.find((language) => test(language.toLowerCase()));
  const chosen = wanted.map((language) => {
    const exact = language.toLowerCase();
    const base = exact.split('-')[0]!;
    return (
      find((other) => other === exact) ??
      find((other) => other === base) ??
      find((other) => other.startsWith(`${base}-`))
    );
  });
  return [...new Set(chosen)].filter((language) => language !== undefined);
}

export type SpellCheck = ReturnType<typeof createSpellCheck>;

export function createSpellCheck({ host, settings, log }: Pick<ViewsDeps, 'host' | 'settings' | 'log'>) {
  const sessions = new Set<Session>();

  function apply(session: Session) {
    const { enabled, languages } = settings.get().spellcheck;
    try {
      session.setSpellCheck(enabled);
      if (!enabled || host.app.platform === 'darwin') return; // macOS checks in the system's languages
      const chosen = chooseSpellLanguages(session.spellCheckLanguages, languages);
      if (chosen.length > 0) session.setSpellCheckLanguages(chosen);
    } catch (error) {
      log.warn('pengaturan ejaan gagal diterapkan', { err: error });
    }
  }

  return Object.freeze({
    /** Once for each session. */
    start(session: Session) {
      if (sessions.has(session)) return;
      sessions.add(session);
      apply(session);
    },
    /** After the settings changed. */
    applyAll() {
      for (const session of sessions) apply(session);
    },
  });
}
