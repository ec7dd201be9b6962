// A server on this computer may give its pages a loopback address of their own, which ends with it. The port tells whose
// they are.
export const usualOrigin = (origin: string) => origin.replace(/^http:\/\/127(\.\d+){3}(?=:|$)/, 'http://127.0.0.1');

export type ParsedAddress = Readonly<{ origin: string; username: string; password: string }>;

/** Whether an address is on a server that was named to us. */
export const isOnServer = ({ origin, username, password }: ParsedAddress, server: string) =>
  usualOrigin(origin) === usualOrigin(server) && username === '' && password === '';
