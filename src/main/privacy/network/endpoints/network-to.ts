// Whether this computer has a network that leads to an address. Nothing is sent.
import { createSocket } from 'node:dgram';
import { once } from 'node:events';
import { isIPv6 } from 'node:net';
import { networkInterfaces } from 'node:os';

const ANY_PORT = 9;

export async function hasNetworkTo(address: string): Promise<boolean> {
  const socket = createSocket(isIPv6(address) ? 'udp6' : 'udp4');
  try {
    socket.connect(ANY_PORT, address);
    await once(socket, 'connect');
    const own = socket.address().address.replace(/%.*/, '');
    // A route may outlive the connection to its network, whose interface is no longer listed.
    return Object.values(networkInterfaces()).some((addresses) => addresses?.some((one) => one.address === own));
  } catch {
    return false;
  } finally {
    socket.close();
  }
}
