// What the catalog knows of a type of service.
import { useAppStore } from './app-store';

export const useCatalogEntry = (type: string) => useAppStore(({ catalog }) => catalog.find(({ id }) => id === type));
