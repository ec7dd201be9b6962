// A closing page still reports this and that; none of it concerns the service any more.
import type { ViewEntry } from '../service-view';

export const whileOpen =
  <T>(view: Pick<ViewEntry, 'isClosing'>, listener: (event: T) => void) =>
  (event: T) => {
    if (!view.isClosing) listener(event);
  };
