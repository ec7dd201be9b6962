// Which page of the account's website a path of the server leads to.
const SECTIONS = [
  ['/akun/keamanan', 'security'],
  ['/akun', 'account'],
  ['/perangkat', 'devices'],
  ['/notifikasi', 'notifications'],
  ['/ai', 'ai'],
] as const;
export type PortalSection = (typeof SECTIONS)[number][1] | 'home';

export function portalSection(path: string | null | undefined): PortalSection {
  const page = path?.split(/[?#]/, 1)[0] ?? '';
  return SECTIONS.find(([start]) => page.startsWith(start))?.[1] ?? 'home';
}
