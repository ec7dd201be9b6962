// What the catalog knows of a type of service, which limits what can be permitted in it.
import { useAppStore } from '../../state/store/app-store';

export const useCatalogEntry = (type: string) => useAppStore(({ catalog }) => catalog.find(({ id }) => id === type));
