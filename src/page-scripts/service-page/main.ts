// The first script of every document that a service's view loads.
import type { PageHost } from '../../shared/page-host';

declare const pageHost: PageHost;

pageHost.request('svc:hello', []).catch(() => {});
