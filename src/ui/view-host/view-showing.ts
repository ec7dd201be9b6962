// Whether a native page lies in the content area, so that what is drawn above it needs an overlay lease.
import { useAppStore } from '../store/app-store';

export const useServiceViewShowing = (): boolean => useAppStore((state) => state.activeId !== null);
