// Asks the person whether a service may use the microphone or the camera.
import type { Dialogs, Window } from '../../../host/api';
import type { Lang } from '../../../shared/base/language';
import type { Logger } from '../../base/logging/log';
import { createLookup } from '../../base/texts/text-lookup';
import { t } from '../../base/texts/texts';
import { type DialogGate, showGatedDialog } from './gated-dialog';
import type { MediaKind } from './media-kinds';

const ALLOW = 0;
const DENY = 1;

const askerText = createLookup({
  detail: {
    id: 'Hanya untuk layanan ini dan hanya jenis yang disebut. Izin diingat sampai Anda mencabutnya di Pengaturan › Panggilan & perangkat, atau layanan dihapus.',
    en: 'Only for this service and only the listed kind. The permission is remembered until you revoke it in Settings › Calls & devices, or remove the service.',
  },
});

function questionKey(kinds: readonly MediaKind[]) {
  if (!kinds.includes('video')) return 'perm.microphone';
  return kinds.includes('audio') ? 'perm.cameraMicrophone' : 'perm.camera';
}

export type MediaAskerDeps = {
  dialogs: Pick<Dialogs, 'messageBox'>;
  lang: () => Lang;
  parentWindow: () => Window | null;
  gate: DialogGate;
  log: Logger;
};
/** Null: the question was not answered. */
export type MediaAsker = (
  service: { readonly id: string; readonly name: string },
  kinds: readonly MediaKind[],
) => Promise<boolean | null>;

export function createMediaAsker({ dialogs, lang, parentWindow, gate, log }: MediaAskerDeps): MediaAsker {
  return async ({ id, name }, kinds) => {
    const language = lang();
    const window = parentWindow();
    // A box that belongs to a hidden window would be hidden too.
    const parent = window && !window.isDestroyed && window.isVisible ? window : undefined;
    try {
      const answer = await showGatedDialog(gate, id, (signal) =>
        dialogs.messageBox(
          {
            type: 'question',
            title: t(language, 'perm.title'),
            message: t(language, questionKey(kinds), { name }),
            detail: askerText(language, 'detail'),
            buttons: [t(language, 'perm.allow'), t(language, 'perm.deny')],
            defaultButton: DENY,
            cancelButton: DENY,
            plainButtons: true,
            signal,
          },
          parent,
        ),
      );
      if (answer) return answer.button === ALLOW;
      log.info('dialog izin dibatalkan: terkunci atau Layar Privasi', { id });
    } catch (err) {
      log.error('dialog izin gagal', { id, err });
    }
    return null;
  };
}
