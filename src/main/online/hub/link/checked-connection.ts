// Reaches the hub straight, and says nothing before it is known who answers.
import { connect, type Socket } from 'node:net';

/** Answers a maker of connections, as Node's HTTP client takes one. */
export const checkedConnection =
  (check: (socket: Socket) => Promise<void>) =>
  ({ host, port }: { host: string; port: number }, done: (error: Error | null, socket?: Socket) => void) => {
    const socket = connect({ host, port });
    socket.once('error', done);
    socket.once('connect', () =>
      check(socket).then(
        () => done(null, socket.off('error', done)),
        (error) => socket.destroy(error),
      ),
    );
  };
