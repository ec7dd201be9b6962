// The keys that open a workspace: one for all services, and one for each of the first nine.
import { indexedShortcutKeys } from '../../logic/keyboard/key-labels';
import { useAppStore } from '../../state/store/app-store';

const WITH_KEYS = 9;

/** -1 stands for all services. */
export function useWorkspaceKeys(index: number): readonly string[] {
  const platform = useAppStore((state) => state.appInfo.platform);
  return index < WITH_KEYS ? indexedShortcutKeys('switch-workspace', index + 1, platform) : [];
}
