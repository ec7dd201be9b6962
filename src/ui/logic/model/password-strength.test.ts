import { expect, test } from 'vitest';
import { passwordStrengthScore } from './password-strength';

test.each([
  ['aB3!xyz', 0],
  ['PassWord1', 0],
  ['789012345678901234567890', 0],
  ['!'.repeat(30), 0],
  ['kucingku', 1],
  ['Kucingku123', 2],
  ['Kucingku1234', 3],
  ['kucingkusukamakanikanasinsekali', 3],
  ['Kucingku suka ikan 7', 4],
])('%s scores %i', (secret, score) => expect(passwordStrengthScore(secret)).toBe(score));
