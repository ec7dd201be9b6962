// The colour that a service lends to what is drawn about it.
import type { PublicCatalogEntry } from '../../../shared/services/catalog';
import type { ServiceInstance } from '../../../shared/services/service';
import { useAppStore } from '../../state/store/app-store';

const UNKNOWN_TYPE_COLOR = '#8b5cf6';

export const serviceColor = (catalog: readonly PublicCatalogEntry[], type: string): string =>
  catalog.find(({ id }) => id === type)?.color ?? UNKNOWN_TYPE_COLOR;

export const useServiceColor = ({ type }: Pick<ServiceInstance, 'type'>): string =>
  useAppStore(({ catalog }) => serviceColor(catalog, type));
