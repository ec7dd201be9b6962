// Names a call for the window and the hub.
import { randomBytes } from 'node:crypto';

export const defaultCallId = () => `c_${randomBytes(9).toString('base64url')}`;
