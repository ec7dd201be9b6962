// The server as a program. `keep-server.ts` starts it, and tells it folder and port.
import { parseArgs } from 'node:util';
import { CANNOT_START, DamagedError, IS_DAMAGED, StartError } from '../frame/start-error';
import { printToken } from './print-token';
import { serve } from './serve';

try {
  const text = { type: 'string' } as const;
  const { positionals, values } = parseArgs({
    allowPositionals: true,
    options: {
      ...{ folder: text, port: text, socket: text, version: text, 'own-user-data': text },
      ...{ name: text, account: text },
    },
  });
  const { folder = '', version, 'own-user-data': ownUserData, name, account } = values;
  const port = Number(values.port);
  const socket = values.socket === undefined ? undefined : Number(values.socket);
  if (positionals[0] === 'token') printToken({ folder, port, name, email: account });
  else await serve({ folder, port, socket, version, ownUserData });
} catch (error) {
  const isUsage = (error as NodeJS.ErrnoException).code?.startsWith('ERR_PARSE_ARGS');
  console.error(error instanceof StartError || isUsage ? (error as Error).message : error);
  process.exit(error instanceof DamagedError ? IS_DAMAGED : CANNOT_START);
}
