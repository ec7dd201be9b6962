// Compares the safety number with a person, and accepts the person's new key.
import { useState } from 'react';
import { Button } from '../../../kit/controls/button';
import { Callout } from '../../../kit/controls/callout';
import { useHvChatTranslator } from '../../../texts/chat/chat-translator';
import { groupDigits } from '../format/typed-names';
import { ChatDialog } from '../pieces/chat-dialog';
import { DialogFailure, Hint, SwitchRow } from '../pieces/form-rows';
import { QrCode } from '../pieces/qr-code';
import { usePersonName } from '../pieces/use-person-name';
import { useSlotInvoke, useStillCurrent } from '../store/account-slot';
import { useHvChatClientStore } from '../store/chat-store';
import { loadConversationList } from '../store/read-account';
import { closeDialog } from './use-chat-action';
import { isIdentityMismatch, type SafetyInfo, useSafetyInfo } from './use-safety-info';

/**
 * Shows the safety number of a person as a QR code and as digits, in one dialog for marking it
 * verified and in another for accepting a new key. Both take the number, the failure and the
 * changed flag from useSafetyInfo, and both send back aik_fp of the number on the screen, so that
 * the request names the key the user was looking at. If the answer is an identity mismatch, they
 * read the number again and show the warning instead of a plain failure.
 */
function SafetyQr({ info }: { info: SafetyInfo }) {
  const { t } = useHvChatTranslator();
  return <QrCode value={info.qr} label={t('safety.qrLabel')} />;
}

/**
 * Fixed to left-to-right, so the groups keep their order in a right-to-left interface as well. The
 * position serves as the key because two groups may hold the same digits.
 */
const SafetyDigits = ({ info }: { info: SafetyInfo }) => (
  <p
    dir="ltr"
    className="selectable mx-auto grid grid-cols-4 justify-center gap-x-5 gap-y-1 text-center font-mono text-subtitle tabular-nums"
  >
    {groupDigits(info.digits).map((group, at) => (
      <span key={at}>{group}</span>
    ))}
  </p>
);

function IdentityChangedBanner({ name }: { name: string }) {
  const { t } = useHvChatTranslator();
  return (
    <Callout tone="warning" live>
      {t('safety.changed', { name })}
    </Callout>
  );
}

export function SafetyNumberDialog({ accountId }: { accountId: string }) {
  const { t } = useHvChatTranslator();
  const invoke = useSlotInvoke();
  const isStillCurrent = useStillCurrent();
  const name = usePersonName(accountId);
  const { info, failure, changed, reload, setInfo, setFailure } = useSafetyInfo(accountId);

  // Moves the switch at once and takes it back if the request fails. The shown argument is the
  // info the switch was drawn with, so it holds the earlier verified value and the fingerprint
  // that belongs to it.
  async function mark(shown: SafetyInfo, verified: boolean) {
    setInfo({ ...shown, verified });
    const answer = await invoke('setVerified', accountId, verified, shown.aik_fp);
    // After a success the switch already stands right. Once the account is no longer current, the
    // answer has nothing to say to this dialog, so nothing is put back.
    if (answer.ok || !isStillCurrent()) return;
    // Put back before the reload, since a reload that fails leaves info as it is, and the switch
    // would then go on showing a state that was not saved.
    setInfo(shown);
    if (isIdentityMismatch(answer)) void reload();
    else setFailure(answer);
  }

  return (
    <ChatDialog
      size="md"
      onClose={closeDialog}
      title={t('safety.title', { name })}
      description={t('safety.desc', { name })}
      footer={<Button onClick={closeDialog}>{t('common.close')}</Button>}
    >
      {changed && <IdentityChangedBanner name={name} />}
      <DialogFailure failure={failure} />
      {info && (
        <>
          <SafetyQr info={info} />
          <SafetyDigits info={info} />
          <SwitchRow
            label={t('safety.verified')}
            hint={t('safety.verifiedHint')}
            checked={info.verified}
            onChange={(verified) => void mark(info, verified)}
          />
        </>
      )}
    </ChatDialog>
  );
}

export function AcceptIdentityDialog({ accountId, conversationId }: { accountId: string; conversationId: string }) {
  const { t } = useHvChatTranslator();
  const invoke = useSlotInvoke();
  const isStillCurrent = useStillCurrent();
  const name = usePersonName(accountId);
  // Only chooses between the two hints below, one for the creator of the conversation and one for
  // a member; the request is the same for both.
  const isCreator = useHvChatClientStore(
    ({ conversations, status }) => conversations[conversationId]?.creator_account_id === status.accountId,
  );
  const { info, failure, changed, reload, setFailure } = useSafetyInfo(accountId);
  const [isBusy, setIsBusy] = useState(false);

  async function accept() {
    // Without info there is no fingerprint to accept. The button is disabled then, and the test
    // also narrows the type for the call below.
    if (!info) return;
    setIsBusy(true);
    // Clears the failure of an earlier try, so that it does not stand beside a running request.
    setFailure(null);
    const answer = await invoke('acceptIdentity', accountId, info.aik_fp);
    setIsBusy(false);
    // Stands before the test of the account, so the list is loaded after a success even when this
    // dialog no longer acts on the answer.
    if (answer.ok) void loadConversationList();
    if (!isStillCurrent()) return;
    // Only a success closes the dialog. After a mismatch the reload brings the new number and the
    // banner, and the user has to look at it and press the button again, because the next request
    // carries the new fingerprint.
    if (answer.ok) closeDialog();
    else if (isIdentityMismatch(answer)) void reload();
    else setFailure(answer);
  }

  return (
    <ChatDialog
      size="md"
      onClose={closeDialog}
      title={t('acceptIdentity.title', { name })}
      description={t('acceptIdentity.body', { name })}
      footer={
        <>
          <Button onClick={closeDialog}>{t('common.cancel')}</Button>
          <Button variant="primary" disabled={!info || isBusy} onClick={accept}>
            {t('acceptIdentity.action')}
          </Button>
        </>
      }
    >
      {changed && <IdentityChangedBanner name={name} />}
      <DialogFailure failure={failure} />
      <Hint>{t(isCreator ? 'acceptIdentity.creator' : 'acceptIdentity.member', { name })}</Hint>
      {info && (
        <>
          <SafetyQr info={info} />
          <p className="text-center text-caption text-muted">{t('acceptIdentity.newNumber')}</p>
          <SafetyDigits info={info} />
        </>
      )}
    </ChatDialog>
  );
}
