// What goes when a service is removed. A synced removal deletes its sign-in on every computer of the group.
import { useAppStore } from '../../state/store/app-store';
import { useTranslator } from '../../texts/ui-translator';

export function useRemovalText(): string {
  const { t } = useTranslator();
  const isSynced = useAppStore(({ sync }) => sync?.enabled === true);
  return t(isSynced ? 'serviceSettings.removeBodySynced' : 'serviceSettings.removeBody');
}
