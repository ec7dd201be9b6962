// The bar above the chat.
import { Lock, Settings2 } from 'lucide-react';
import { Button } from '../../../kit/controls/button';
import { Tooltip } from '../../../kit/controls/tooltip';
import { ToastLane } from '../../../kit/toasts/toast-lane';
import { useHvChatTranslator } from '../../../texts/chat/chat-translator';
import { AccountSwitcher } from '../accounts/account-switcher';
import { BrandRibbon } from '../pieces/brand-ribbon';
import { AccountSlotContext } from '../store/account-slot';
import { useHvChatClientStore } from '../store/chat-store';
import { openChatDialog } from '../store/notices';
import { ConnectionStatus } from './connection-status';

export function HvChatTopBar() {
  const { t } = useHvChatTranslator();
  const slot = useHvChatClientStore((state) => state.slot);
  const isReady = useHvChatClientStore(({ status }) => status.phase === 'ready');
  return (
    <AccountSlotContext value={slot}>
      <div className="relative flex h-topbar shrink-0 items-center gap-2 pr-3 pl-2" data-testid="hvchat-top-bar">
        <BrandRibbon size={22} />
        <h1 className="shrink-0 font-semibold text-body-sm">HV Chat</h1>
        <AccountSwitcher />
        {/* In a narrow window it makes room for the account's name. */}
        <span className="flex min-w-0 shrink-[9999] items-center gap-1 rounded-full bg-hover px-2.5 py-1 text-caption text-muted">
          <Lock aria-hidden className="size-3 shrink-0" />
          <span className="truncate">{t('top.encrypted')}</span>
        </span>
        <ToastLane className="flex-1" />
        <ConnectionStatus />
        {isReady && (
          <Tooltip content={t('top.settings')} side="bottom">
            <Button
              variant="ghost"
              size="icon-sm"
              aria-label={t('top.settings')}
              onClick={() => openChatDialog({ type: 'settings' })}
            >
              <Settings2 aria-hidden />
            </Button>
          </Tooltip>
        )}
      </div>
    </AccountSlotContext>
  );
}
