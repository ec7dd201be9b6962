// What this computer is called among the account's devices, unless the user says otherwise. Not by its own name: that
// often tells a person's full name or employer, and the programs of all who chat with them can read the list.
import type { ChatTranslator } from '../../../texts/chat/chat-translator';

export function defaultDeviceLabel({ t }: ChatTranslator): string {
  if (/windows/i.test(navigator.userAgent)) return t('onboard.labelWindows');
  return t(/mac os/i.test(navigator.userAgent) ? 'onboard.labelMac' : 'onboard.labelLinux');
}
