// What is wrong with a new backup password, and when to say so: nobody is scolded while still typing.
import { BACKUP_PASSWORD_MAX, BACKUP_PASSWORD_MIN } from '../../../../../shared/online/backup';

export function checkNewPassword(password: string, repeat: string, isAttempted: boolean) {
  const isTooShort = isAttempted && password.length < BACKUP_PASSWORD_MIN;
  const isRepeatDone = isAttempted || (repeat !== '' && repeat.length >= password.length);
  return {
    length: password.length > BACKUP_PASSWORD_MAX ? 'tooLong' : isTooShort ? 'tooShort' : null,
    isMismatch: isRepeatDone && repeat !== password,
  } as const;
}
