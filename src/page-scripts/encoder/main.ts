// The first script of the page that encodes the pictures of live view.
import type { PageHost } from '../../shared/services/page-host';
import { createEncoderBridge } from './bridge';

declare const pageHost: PageHost;

Object.defineProperty(globalThis, 'hvLiveViewEnc', { value: createEncoderBridge(pageHost) });
