// Locks a service from its menu and from the palette.
import { LockKeyhole, LockKeyholeOpen } from 'lucide-react';
import type { ServiceInstance } from '../../../../shared/services/service';
import { MenuItem } from '../../../kit/controls/menu';
import { activateService } from '../../../logic/actions/services';
import type { PaletteEntry } from '../../../logic/model/palette-entry';
import { useAppStore } from '../../../state/store/app-store';
import { isServiceLocked, isServiceProtected, selectActiveService } from '../../../state/store/selectors';
import { useTranslator } from '../../../texts/ui-translator';
import { lockService } from './lock-requests';
import { protectService } from './protect-service';

const COMMANDS = {
  unlockService: ({ id }: ServiceInstance) => activateService(id), // its screen asks for the secret
  lockAgain: ({ id }: ServiceInstance) => lockService(id),
  lockService: protectService,
};

const useCommand = (service: ServiceInstance | null | undefined) =>
  useAppStore((state): keyof typeof COMMANDS | null => {
    if (!service || state.lock.locked) return null;
    if (!isServiceProtected(state, service.id)) return 'lockService';
    return isServiceLocked(state, service.id) ? 'unlockService' : 'lockAgain';
  });

export function ServiceLockMenuItems({ service }: { service: ServiceInstance }) {
  const { t } = useTranslator();
  const command = useCommand(service);
  if (!command) return null;
  const Icon = command === 'unlockService' ? LockKeyholeOpen : LockKeyhole;
  return (
    <MenuItem icon={<Icon aria-hidden />} onSelect={() => void COMMANDS[command](service)}>
      {t(`lock.service.${command}`)}
    </MenuItem>
  );
}

export function useServiceLockPaletteCommands(): readonly PaletteEntry[] {
  const { t } = useTranslator();
  const service = useAppStore(selectActiveService);
  const command = useCommand(service);
  if (!service || !command || command === 'unlockService') return [];
  const text = t(`lock.service.${command}`);
  return [
    {
      group: 'actions',
      value: command === 'lockAgain' ? 'lock:relock-active' : 'lock:protect-active',
      label: `${text} · ${service.name}`,
      keywords: [text, 'kunci', 'lock'],
      icon: <LockKeyhole />,
      onSelect: () => void COMMANDS[command](service),
    },
  ];
}
