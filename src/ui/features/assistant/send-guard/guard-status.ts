// Reads the send guard's status, and finds the words for it.
import type { SendGuardInstanceStatus, SendGuardStatus } from '../../../../shared/assistant/send-guard-status';
import { serviceTypeName } from '../../../logic/model/names';
import { useAppStore } from '../../../state/store/app-store';
import { namespaceTranslator } from '../../../texts/dictionaries';
import { selectUiLanguage, useTranslator } from '../../../texts/ui-translator';

export const findInstance = (status: SendGuardStatus | null, id: string) =>
  status?.instances.find(({ instanceId }) => instanceId === id);

/** The status only follows the core; that a pause or a lock has ended, the page sees by its own clock. */
export const isAhead = (time: string | null, now: number): time is string => time !== null && Date.parse(time) > now;

const sendGuardTranslatorFor = namespaceTranslator('sendguard');
export type SendGuardTranslator = ReturnType<typeof sendGuardTranslatorFor>;
export const useSendGuardTranslator = () => sendGuardTranslatorFor(useAppStore(selectUiLanguage));

export function useNames() {
  const translator = useTranslator();
  const services = useAppStore((state) => state.services);
  const catalog = useAppStore((state) => state.catalog);
  return {
    ofService: ({ instanceId, serviceType }: SendGuardInstanceStatus) =>
      services.find(({ id }) => id === instanceId)?.name ?? serviceType,
    ofType: (type: string) =>
      serviceTypeName(
        translator,
        catalog.find(({ id }) => id === type),
        type,
      ),
  };
}
