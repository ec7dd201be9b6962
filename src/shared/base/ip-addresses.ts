// Reads the addresses of computers, and tells which of them are near.

function ipv4Parts(text: string): number[] | null {
  if (!/^\d{1,3}(?:\.\d{1,3}){3}$/.test(text)) return null;
  const parts = text.split('.').map(Number);
  return parts.every((part) => part <= 255) ? parts : null;
}

export function ipv6Groups(text: string): number[] | null {
  let address = text
    .replace(/^\[(.*)\]$/, '$1')
    .toLowerCase()
    .split('%')[0]!;
  if (address.includes('.')) {
    const tailAt = address.lastIndexOf(':') + 1;
    const tail = ipv4Parts(address.slice(tailAt));
    if (!tail) return null;
    const group = (at: number) => (tail[at]! * 256 + tail[at + 1]!).toString(16);
    address = `${address.slice(0, tailAt)}${group(0)}:${group(2)}`;
  }
  const halves = address.split('::').map((half) => (half === '' ? [] : half.split(':')));
  const [before = [], after = []] = halves;
  const gap = 8 - before.length - after.length;
  if (halves.length > 2 || (halves.length === 2 ? gap < 1 : gap !== 0)) return null;
  const groups = [...before, ...Array<string>(gap).fill('0'), ...after];
  return groups.every((group) => /^[0-9a-f]{1,4}$/.test(group)) ? groups.map((group) => parseInt(group, 16)) : null;
}

const isLocalV4 = ([a, b = 0]: number[]) =>
  a === 10 || a === 127 || (a === 169 && b === 254) || (a === 172 && b >= 16 && b <= 31) || (a === 192 && b === 168);

const isLocalV6 = ([first = 0]: number[]) => (first & 0xffc0) === 0xfe80 || (first & 0xfe00) === 0xfc00;
const startsWithZeros = (groups: number[], count: number) => groups.slice(0, count).every((group) => group === 0);
const embeddedV4 = (groups: number[]) => [groups[6]! >> 8, groups[6]! & 0xff];

/** The name that a browser makes up to hide its address. */
export const isMdnsName = (text: string) => /\.local\.?$/i.test(text);

/** On this machine or its own network. */
export function isLocalAddress(text: string): boolean {
  const address = text.trim();
  const parts = ipv4Parts(address);
  const groups = ipv6Groups(address);
  if (!groups) return parts ? isLocalV4(parts) : isMdnsName(address);
  if (startsWithZeros(groups, 5) && groups[5] === 0xffff) return isLocalV4(embeddedV4(groups));
  return isLocalV6(groups) || (startsWithZeros(groups, 7) && groups[7] === 1);
}
