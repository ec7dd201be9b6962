// The only way back in for somebody who has forgotten the secret.
import { CircleHelp, Power } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';
import { Button } from '../../../../kit/controls/button';
import { CopyButton } from '../../../../kit/settings-widgets/copy-button';
import { quitApp } from '../../../../logic/actions/core-requests';
import { useAppStore } from '../../../../state/store/app-store';
import { useTranslator } from '../../../../texts/ui-translator';

export function QuitButton() {
  const { t } = useTranslator();
  return (
    <Button variant="ghost" size="sm" onClick={() => void quitApp()}>
      <Power aria-hidden />
      {t('lock.quit')}
    </Button>
  );
}

function ForgotSecretBody() {
  const { t } = useTranslator();
  const path = useAppStore((state) => state.appInfo.lockFilePath);
  const box = useRef<HTMLDivElement>(null);
  // The text opens below its link and may lie outside the visible part. "nearest" scrolls no
  // further than needed, and the optional call passes where the method does not exist, as in some
  // test environments.
  useEffect(() => void box.current?.scrollIntoView?.({ block: 'nearest' }), []);
  // The placeholder is filled with itself and then used to cut the text, so the path can be an
  // element of its own: "Delete {path} now" gives "Delete " and " now".
  const [before, after] = t('lock.forgotBody', { path: '{path}' }).split('{path}');
  return (
    <div
      ref={box}
      className="mt-1 scroll-mb-4 space-y-2 rounded-lg border border-line bg-surface p-3 text-left text-caption"
    >
      <p className="text-muted">{t('lock.honest')}</p>
      <p>
        {before}
        {path ? <code className="select-text break-all font-mono">{path}</code> : t('lock.forgotPathUnknown')}
        {after}
      </p>
      <div className="flex flex-wrap gap-2">
        {path && <CopyButton text={path} label={t('lock.copyPath')} copiedLabel={t('common.copied')} />}
        <QuitButton />
      </div>
    </div>
  );
}

/**
 * The compact form shows an icon alone, so it needs the label for screen readers. Closing unmounts
 * the body, and opening it again scrolls it into view anew.
 */
export function ForgotSecretLink({ isCompact }: { isCompact: boolean }) {
  const { t } = useTranslator();
  const [isOpen, setIsOpen] = useState(false);
  return (
    <div className="w-full">
      <Button
        variant="ghost"
        size={isCompact ? 'icon-sm' : 'xs'}
        className={isCompact ? 'rounded-full' : undefined}
        aria-label={isCompact ? t('lock.forgot') : undefined}
        aria-expanded={isOpen}
        onClick={() => setIsOpen(!isOpen)}
      >
        {isCompact ? <CircleHelp aria-hidden /> : t('lock.forgot')}
      </Button>
      {isOpen && <ForgotSecretBody />}
    </div>
  );
}
