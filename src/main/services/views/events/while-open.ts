// A closing page still reports this and that; none of it concerns the service any more.
import type { ServiceView } from '../service-view';

export const whileOpen =
  <T>(view: Pick<ServiceView, 'isClosing'>, listener: (event: T) => void) =>
  (event: T) => {
    if (!view.isClosing) listener(event);
  };
