// Reads and writes network profiles for sync and backup.
import * as v from 'valibot';
import { isRecord } from '../../../../shared/base/identifiers';
import type { NetworkProfile, ProfileInput } from '../../../../shared/privacy/network-profile';
import { NetworkProfileIdSchema } from '../../../../shared/services/service';
import type { Logger } from '../../../base/logging/log';
import type { NetworkService } from '../../../privacy/network/contract';
import { ApplyError, errorCode } from '../document/apply-error';
import { profileData } from '../document/entity-data';
import { profileInput } from '../document/field-rules';
import type { EntityData } from '../document/sync-doc';
import type { LocalEntity, LocalStore } from './local-store';

export type ProfileOwner = Pick<
  NetworkService,
  'list' | 'create' | 'restore' | 'update' | 'remove' | 'exportSecrets' | 'loadProblem' | 'onChange'
>;

function entityOf(profile: NetworkProfile): LocalEntity {
  const { id, updatedAt, hasPassword, hasWireguardConfig } = profile;
  return { localId: id, data: profileData(profile), marker: { updatedAt, hasPassword, hasWireguardConfig } };
}

export function createLocalProfiles({ network, log }: { network: ProfileOwner; log: Logger }): LocalStore {
  const find = (id: string) => network.list().find((profile) => profile.id === id);

  /** A profile whose secrets cannot be kept here still arrives. */
  async function writeProfile<Result>(data: EntityData, notice: string, write: (input: ProfileInput) => Result) {
    try {
      return await write(profileInput(data, true));
    } catch (error) {
      if (!isRecord(data.secrets)) throw error;
      log.info(notice, { error: errorCode(error) });
      return await write(profileInput(data, false));
    }
  }

  return {
    list: () => network.list().map(entityOf),
    get(id) {
      const profile = find(id);
      return profile && entityOf(profile);
    },

    async create(data, preferredId) {
      const isFree = v.is(NetworkProfileIdSchema, preferredId) && !find(preferredId);
      const { id } = await writeProfile(data, 'profil jaringan dari sinkron dibuat tanpa rahasianya', (input) =>
        isFree ? network.restore(preferredId, input) : network.create(input),
      );
      return id;
    },

    async update(id, data) {
      const current = find(id);
      if (!current) throw new ApplyError('not_found');
      // A password cannot stay without its user name: the whole change would be refused.
      const dropsLogin = current.hasPassword && data.username === null;
      const written = await writeProfile(data, 'profil jaringan dari sinkron diperbarui tanpa rahasianya', (input) =>
        network.update(id, dropsLogin ? { ...input, password: null } : input),
      );
      return entityOf(written);
    },

    /** Services that name it go on naming it, and stay blocked until the user picks another one. */
    remove: (id) => network.remove(id),
  };
}
