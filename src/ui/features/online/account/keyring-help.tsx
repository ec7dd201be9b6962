// Tells a user of Linux how to get a keyring. The other systems always have one.
import { Check, Copy } from 'lucide-react';
import { Button } from '../../../kit/controls/button';
import { Disclosure } from '../../../kit/controls/disclosure';
import { useCopyMark } from '../../../kit/controls/use-copy-mark';
import { useAppStore } from '../../../state/store/app-store';
import { useAccountTranslator } from '../../../texts/ui-translator';

/**
 * Lists the install command for each family of distributions and shows them in a folded help, on
 * Linux only. Each id doubles as the last part of a translation key, gate.keyring.debian for
 * instance, so a new entry needs a text of that name. The command is what is shown, copied and
 * compared with the copy mark, so two entries must not share the same one.
 */
export const KEYRING_INSTALL_COMMANDS = [
  { id: 'debian', command: 'sudo apt install gnome-keyring libsecret-1-0' },
  { id: 'fedora', command: 'sudo dnf install gnome-keyring libsecret' },
  { id: 'arch', command: 'sudo pacman -S gnome-keyring libsecret' },
  { id: 'suse', command: 'sudo zypper install gnome-keyring libsecret-1-0' },
] as const;

/**
 * The steps are the same before and after signing in except for the last: signedIn makes it say to
 * sign in again rather than to retry, as the gate's retry button is not there on the profile tab.
 */
export function KeyringHelp({ signedIn = false }: { signedIn?: boolean }) {
  const { t } = useAccountTranslator();
  const [copied, copy] = useCopyMark();
  const isLinux = useAppStore((state) => state.appInfo.platform === 'linux');
  // Stands below the hooks, because returning before them would change their number between
  // renders.
  if (!isLinux) return null;
  // The check mark in a copy button is hidden from screen readers, so the status line at the end
  // tells them of the copy. Its element is there all the time and only its text changes, since a
  // live region added together with its text may go unannounced.
  return (
    <Disclosure
      summary={t('gate.keyring.title')}
      description={t('gate.keyring.why')}
      className="rounded-lg border border-line bg-surface p-1"
    >
      <div className="flex flex-col gap-3 px-3 pt-1 pb-3 text-caption text-muted">
        <ol className="list-decimal space-y-1 pl-5">
          <li>{t('gate.keyring.stepInstall')}</li>
          <li>{t('gate.keyring.stepRelogin')}</li>
          <li>{t(signedIn ? 'gate.keyring.stepSignIn' : 'gate.keyring.stepRetry')}</li>
        </ol>
        {KEYRING_INSTALL_COMMANDS.map(({ id, command }) => (
          <div key={id}>
            <p className="mb-1 font-medium text-foreground">{t(`gate.keyring.${id}`)}</p>
            <div className="flex items-center gap-1 rounded-md border border-line bg-sunken pl-2.5">
              <code title={command} className="selectable min-w-0 flex-1 truncate font-mono text-foreground">
                {command}
              </code>
              <Button
                variant="ghost"
                size="icon-sm"
                aria-label={t('gate.keyring.copy', { distro: t(`gate.keyring.${id}`) })}
                onClick={() => void copy(command)}
              >
                {copied === command ? <Check aria-hidden className="text-success" /> : <Copy aria-hidden />}
              </Button>
            </div>
          </div>
        ))}
        <span role="status" className="sr-only">
          {copied && t('gate.keyring.copied')}
        </span>
        <dl className="[&_dd+dt]:mt-2 [&_dt]:font-medium [&_dt]:text-foreground">
          <dt>{t('gate.keyring.kdeName')}</dt>
          <dd>{t('gate.keyring.kde')}</dd>
          <dt>{t('gate.keyring.minimalName')}</dt>
          <dd>{t('gate.keyring.minimal')}</dd>
        </dl>
      </div>
    </Disclosure>
  );
}
