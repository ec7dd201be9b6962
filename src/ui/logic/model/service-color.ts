// The colour that a service lends to what is drawn about it.
import type { PublicCatalogEntry } from '../../../shared/services/catalog';
import type { ServiceInstance } from '../../../shared/services/service';
import { useAppStore } from '../../state/store/app-store';
import type { Theme } from '../theme/appearance';
import { useResolvedTheme } from '../theme/use-theme';
import { visibleBrandColor } from './service-icon-look';

const UNKNOWN_TYPE_COLOR = '#8b5cf6';
/** A ring or a bar is seen sooner than the lines of an icon: WhatsApp's green is enough on white. */
const MIN_CONTRAST = 1.5;

export const serviceColor = (catalog: readonly PublicCatalogEntry[], type: string, theme: Theme): string =>
  visibleBrandColor(catalog.find(({ id }) => id === type)?.color ?? UNKNOWN_TYPE_COLOR, theme, MIN_CONTRAST);

export function useServiceColor({ type }: Pick<ServiceInstance, 'type'>): string {
  const theme = useResolvedTheme();
  return useAppStore(({ catalog }) => serviceColor(catalog, type, theme));
}
