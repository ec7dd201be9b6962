// The first script of every document in a popup of a service page.
import type { PageHost } from '../../shared/page-host';

declare const pageHost: PageHost;

pageHost.request('svc:hello', []).catch(() => {});
