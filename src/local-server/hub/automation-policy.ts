// The limits and kill rules that the hub gives every desktop's send guard.
import { WHATSAPP_POLICY_DEFAULTS, type WhatsAppPolicy } from '../../shared/assistant/automation-policy';
import type { Frame } from '../frame/frame';
import type { Inventories } from './inventories';
import type { Link } from './link';
import type { Links } from './links';

export type KillRule = {
  id: string;
  service: string;
  scope: 'all' | 'send' | 'read' | 'events';
  selector_versions: string[];
  app_min: string | null;
  app_max: string | null;
  reason: 'selector_broken' | 'whatsapp_change' | 'restriction_wave' | 'investigating' | 'other';
  expires_at: string | null;
};
export type Policy = { version: number; whatsapp: WhatsAppPolicy; kill: KillRule[] };
export type PolicyDeps = { links: Links; inventories: Pick<Inventories, 'handles' | 'onHandles'> };

const FEATURE = 'automation_policy';

export function createAutomationPolicy({ database }: Frame, { links, inventories }: PolicyDeps) {
  const read = (): Policy =>
    database.readValue(FEATURE) ?? { version: 1, whatsapp: WHATSAPP_POLICY_DEFAULTS, kill: [] };
  const tell = (link: Link) => link.send({ type: 'automation_policy', ...read() });

  links.announce(FEATURE);
  inventories.onHandles(FEATURE, tell);

  return Object.freeze({
    read,
    change({ whatsapp, kill }: { whatsapp?: Partial<WhatsAppPolicy>; kill?: KillRule[] }) {
      const old = read();
      const policy: Policy = {
        version: old.version + 1,
        whatsapp: { ...old.whatsapp, ...whatsapp },
        kill: kill ?? old.kill,
      };
      database.writeValue(FEATURE, policy);
      for (const link of links.list()) if (inventories.handles(link, FEATURE)) tell(link);
    },
  });
}
