// Whom the core's own encrypted connections trust, and whose certificate they expect.
import { existsSync, readFileSync } from 'node:fs';
import { isIP, type Socket } from 'node:net';
import { connect, createSecureContext, rootCertificates, type SecureContext } from 'node:tls';
import { asNewConnection } from '../../shared/base/new-connection';

// Where Linux distributions keep the authorities that the machine's owner trusts.
const SYSTEM_FILES = [
  '/etc/ssl/certs/ca-certificates.crt',
  '/etc/pki/tls/certs/ca-bundle.crt',
  '/etc/ssl/ca-bundle.pem',
];
const added: string[] = [];
let context: SecureContext | null = null;

/** For sites, proxies and name servers alike, as long as the process lives. */
export function trustAuthority(pem: string): void {
  added.push(pem);
  context = null;
}

/** One text may hold many certificates. */
export function trustedCaCertificates(): string[] {
  const file = SYSTEM_FILES.find(existsSync);
  return [...rootCertificates, ...(file ? [readFileSync(file, 'utf8')] : []), ...added];
}

/** Reading hundreds of certificates takes a while, so they are read once. */
export function trustedAuthorities(): SecureContext {
  context ??= createSecureContext({ ca: trustedCaCertificates() });
  return context;
}

/** Said outright, since Node would otherwise guess the name from a header or take "localhost". */
export function expectedServer(host: string) {
  const plain = host.replace(/^\[|\]$/g, '');
  return { host: plain, servername: isIP(plain) ? '' : plain }; // an address has no place in the greeting
}

/** Goes on encrypted over a connection that is open. */
export const encrypt = (socket: Socket, host: string) =>
  asNewConnection(connect({ socket, ...expectedServer(host), secureContext: trustedAuthorities() }));
