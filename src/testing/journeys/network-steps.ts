// What the journeys of the network profiles do again and again.
import { expect } from 'vitest';
import type { NetworkProfile, NetworkProfileStatuses, ProfileInput } from '../../shared/privacy/network-profile';
import type { Application } from '../desk/application';
import { invoke } from '../desk/two-applications';
import type { WitnessSite } from '../fixtures/network/witness-site';

const BY_ITSELF = ['page-sees', 'frame-sees', 'worker-sees', 'service-worker-sees', 'socket', 'icon.svg'];

export const soon = (read: () => unknown): ReturnType<typeof expect.poll> => expect.poll(read, { timeout: 45_000 });

export function networkSteps(app: Application, site: WitnessSite) {
  const asked = (folder: string) => site.visitsTo(folder).map(({ what }) => what);
  return {
    asked,
    addressesAt: (folder: string) => [...new Set(site.visitsTo(folder).map(({ from }) => from))],
    loadsAt: (folder: string) => asked(folder).filter((what) => what === 'page-sees').length,
    allWaysTaken: (folder: string) => soon(() => asked(folder)).toEqual(expect.arrayContaining(BY_ITSELF)),
    create: (input: ProfileInput) => invoke<NetworkProfile>(app, 'network:create', input),
    statusOf: async (id: string) => (await invoke<NetworkProfileStatuses>(app, 'network:statuses'))[id],
    async open(folder: string, networkProfileId: string | null) {
      const service = { type: 'custom', name: folder, url: site.urlOf(folder), networkProfileId };
      const { id } = await invoke<{ id: string }>(app, 'services:add', service);
      await app.ui
        .getByTestId('sidebar')
        .getByRole('tab', { name: new RegExp(`^${folder}`) })
        .first()
        .dispatchEvent('click');
      return id;
    },
  };
}
