// What the server knows of this computer: its name, its key, and how many transfers wait for it.
import * as v from 'valibot';
import { wholeNumber } from '../../../../shared/base/schema-rules';
import { DeviceKeySchema } from '../../account/api/wire-formats';
import { Id, Label } from '../value-rules';
import { type ApiAccess, askJson, withJson } from './request';

export type OwnComputerApi = ReturnType<typeof createOwnComputerApi>;

const MeSchema = v.object({
  incoming_transfers: v.fallback(wholeNumber(0, 100), 0),
  device_key: v.fallback(v.nullable(DeviceKeySchema), null),
  desktop_client: v.object({ id: Id, name: v.fallback(Label, '—') }),
});

export const createOwnComputerApi = (access: ApiAccess) =>
  Object.freeze({
    me: () => askJson(access, MeSchema, { method: 'GET', path: '/v1/desktop/me' }),
    putKey: (publicKey: string) =>
      askJson(access, DeviceKeySchema, {
        method: 'PUT',
        path: '/v1/desktop/keys',
        ...withJson({ algorithm: 'x25519', public_key: publicKey }),
      }),
  });
