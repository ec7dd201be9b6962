// The first script of the main window's page.
import type { PageHost } from '../../shared/services/page-host';
import { createUiBridge } from './bridge';

declare const pageHost: PageHost;

Object.defineProperty(globalThis, 'hv', { value: createUiBridge(pageHost) });
