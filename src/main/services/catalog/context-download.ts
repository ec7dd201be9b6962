// Decides whether the context menu of a page may download something.
import { parseAddress, parsePlainWebAddress } from '../../base/addresses/address-policy';

const DATA_IMAGE_URL = /^data:image\/[a-z0-9.+-]+[;,]/i;

/** The origin of the web page that made a blob address. */
export function blobOriginOf(address: unknown): string | null {
  if (typeof address !== 'string' || !/^blob:/i.test(address)) return null;
  return parsePlainWebAddress(address.slice('blob:'.length))?.origin ?? null;
}

export function contextDownloadAllowed(itemAddress: unknown, pageAddress: unknown): boolean {
  if (typeof itemAddress !== 'string') return false;
  if (/^data:/i.test(itemAddress)) return DATA_IMAGE_URL.test(itemAddress);
  if (parsePlainWebAddress(itemAddress)) return true;
  const maker = blobOriginOf(itemAddress);
  const page = parseAddress(pageAddress);
  // Other schemes, such as file, are never downloaded from here.
  return maker !== null && page !== null && /^https?:$/.test(page.protocol) && page.origin === maker;
}
