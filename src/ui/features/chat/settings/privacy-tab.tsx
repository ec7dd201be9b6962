// Read receipts, blocked people, and the way back after all devices are lost.
import { useEffect, useState } from 'react';
import { Button } from '../../../kit/controls/button';
import { useHvChatTranslator } from '../../../texts/chat/chat-translator';
import { hueOf, rawNameOf } from '../format/chat-names';
import { Avatar } from '../pieces/avatar';
import { CheckedName } from '../pieces/checked-name';
import { Hint, SectionHead, SwitchRow } from '../pieces/form-rows';
import { SecurityPageButton } from '../pieces/security-page-button';
import { StorageWarningBanner } from '../pieces/storage-banner';
import { loadBlocks, loadPrivacy, setAccountBlocked, setReadReceipts } from '../store/account-data';
import { useHvChatClientStore } from '../store/chat-store';
import { requestUsers } from '../store/people';
import { IdentityResetForm } from './identity-reset-form';

function BlockedPeople() {
  const { t } = useHvChatTranslator();
  const blocks = useHvChatClientStore((state) => state.blocks);
  const users = useHvChatClientStore((state) => state.users);
  // Blocks are bare ids, so the people behind them are asked for whenever the list changes. The
  // effect stands above the early return because hooks must run in the same order on each draw,
  // also with an empty list.
  useEffect(() => requestUsers(blocks), [blocks]);
  if (blocks.length === 0) return <p className="text-body-sm">{t('settings.blockedNone')}</p>;
  return (
    <ul className="flex flex-col gap-2.5">
      {blocks.map((id) => {
        // The text for an unknown person goes along for an id that `users` does not hold yet. Once
        // the store has the person, the selector above draws the row again.
        const name = rawNameOf(users, id, t('list.unknownPerson'));
        return (
          <li key={id} className="flex items-center gap-3">
            <Avatar name={name} ring={hueOf(id)} size={32} />
            <span className="flex min-w-0 flex-1 items-center text-body-sm">
              <CheckedName name={name} className="truncate" />
            </span>
            <Button size="sm" onClick={() => void setAccountBlocked(id, false)}>
              {t('details.unblock')}
            </Button>
          </li>
        );
      })}
    </ul>
  );
}

export function PrivacyTab() {
  const { t } = useHvChatTranslator();
  // As long as this is empty the switch for read receipts is left out, so it does not show a
  // setting that has not been read.
  const privacy = useHvChatClientStore((state) => state.privacy);
  // Goes from false to true and not back while the tab is mounted. Until then the reset form does
  // not exist, so it neither reads the reset status nor takes the focus when the tab opens.
  const [hasCode, setHasCode] = useState(false);
  // Both lists of settings are loaded once per opening of the tab. Nothing is returned here: the
  // results reach the tab through the store selectors.
  useEffect(() => {
    void loadBlocks();
    void loadPrivacy();
  }, []);
  return (
    <>
      <StorageWarningBanner place="settings" />
      {privacy && (
        <SwitchRow
          label={t('settings.readReceipts')}
          hint={t('settings.readReceiptsHint')}
          checked={privacy.read_receipts}
          onChange={(next) => void setReadReceipts(next)}
        />
      )}
      <SectionHead>{t('settings.blockedHead')}</SectionHead>
      <Hint>{t('settings.blockedNote')}</Hint>
      <BlockedPeople />
      <SectionHead>{t('settings.resetHead')}</SectionHead>
      <Hint>{t('settings.resetHint')}</Hint>
      <SecurityPageButton />
      {hasCode ? (
        <IdentityResetForm />
      ) : (
        <Button variant="link" className="self-start" onClick={() => setHasCode(true)}>
          {t('settings.resetHaveCode')}
        </Button>
      )}
    </>
  );
}
