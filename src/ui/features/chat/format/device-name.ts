// What this computer is called among the account's devices, unless the user says otherwise.
import { useAppStore } from '../../../state/store/app-store';
import type { ChatTranslator } from '../../../texts/chat/chat-translator';
import { sanitizeLabelInput } from './typed-names';

export function defaultDeviceLabel({ t }: ChatTranslator): string {
  const name = sanitizeLabelInput(useAppStore.getState().appInfo.computerName ?? '').trim();
  if (name !== '') return name;
  if (/windows/i.test(navigator.userAgent)) return t('onboard.labelWindows');
  return t(/mac os/i.test(navigator.userAgent) ? 'onboard.labelMac' : 'onboard.labelLinux');
}
