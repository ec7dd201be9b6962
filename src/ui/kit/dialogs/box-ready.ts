// A dialog's box stays invisible until the service below it is covered. It is there all the same, so that what is typed
// meanwhile already goes into it.

import { useOverlayReady } from '../../logic/view-host/overlay';
import { useServiceViewShowing } from '../../state/store/selectors';

export const useBoxEntry = (): string => (useOverlayReady(useServiceViewShowing()) ? 'animate-dialog-in' : 'opacity-0');
