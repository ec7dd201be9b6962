// Passwords are kept only as what scrypt makes of them.
import { randomBytes, scrypt, timingSafeEqual } from 'node:crypto';

const COST = { N: 2 ** 16, r: 8, p: 2, maxmem: 2 ** 27 };

const derive = (password: string, salt: Buffer) =>
  new Promise<Buffer>((resolve, reject) => {
    scrypt(password.normalize('NFKC'), salt, 32, COST, (error, key) => (error ? reject(error) : resolve(key)));
  });

export async function hashPassword(password: string) {
  const salt = randomBytes(16);
  return `scrypt-1:${salt.toString('hex')}:${(await derive(password, salt)).toString('hex')}`;
}

/** Takes as long without a hash, so the time does not tell which accounts exist. */
export async function isPasswordRight(password: string, hash: string | null) {
  const [, salt = '', key] = hash?.split(':') ?? [];
  const derived = await derive(password, Buffer.from(salt, 'hex'));
  return key !== undefined && timingSafeEqual(derived, Buffer.from(key, 'hex'));
}
