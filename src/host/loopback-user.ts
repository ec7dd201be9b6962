// Tells which user of this computer is at the other end of a connection that does not leave it.
import { readFile } from 'node:fs/promises';
import { isIPv4, type Socket } from 'node:net';

/** Some programs, such as Java's, reach IPv4 through IPv6. Their connections stand in its table, under longer names. */
const TABLES = { '/proc/net/tcp': '', '/proc/net/tcp6': '0000000000000000FFFF0000' };
const ESTABLISHED = '01';

/** As the kernel writes it: the address from its last byte to its first, then the port. */
function kernelName(address = '', port = 0) {
  const bytes = isIPv4(address) ? address.split('.').map(Number).reverse() : [];
  return `${Buffer.from(bytes).toString('hex')}:${port.toString(16).padStart(4, '0')}`.toUpperCase();
}

/** Null when it cannot be told, also while no program has taken the connection yet. */
export async function userBehind({ remoteAddress, remotePort, localAddress, localPort }: Socket) {
  const ends = [kernelName(remoteAddress, remotePort), kernelName(localAddress, localPort)];
  for (const [file, prefix] of Object.entries(TABLES)) {
    const connection = ends.map((end) => `${prefix}${end} `).join('');
    const table = await readFile(file, 'utf8').catch(() => '');
    const at = table.indexOf(connection);
    if (at >= 0) return userIn(table.slice(at + connection.length, table.indexOf('\n', at)));
  }
  return null;
}

function userIn(facts: string) {
  const [state, , , , user, , inode] = facts.split(/\s+/);
  // Without a program the kernel may name root.
  return state === ESTABLISHED && inode !== '0' ? Number(user) : null;
}
