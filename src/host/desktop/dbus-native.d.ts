// The two parts of the D-Bus library that we use: logging in, and the bytes of messages.
declare module '@homebridge/dbus-native/lib/handshake.js' {
  import type { Socket } from 'node:net';
  export default function handshake(
    stream: Socket,
    options: { authMethods?: string[] },
    done: (error: Error | null) => void,
  ): void;
}
declare module '@homebridge/dbus-native/lib/message.js' {
  import type { Socket } from 'node:net';
  export type WireMessage = {
    type: number;
    serial: number;
    flags?: number;
    path?: string;
    interface?: string;
    member?: string;
    destination?: string;
    sender?: string;
    errorName?: string;
    replySerial?: number;
    signature?: string;
    body?: readonly unknown[];
  };
  const library: {
    marshall(message: WireMessage): Buffer;
    unmarshalMessages(stream: Socket, onMessage: (message: WireMessage) => void, options: object): void;
  };
  export default library;
}
