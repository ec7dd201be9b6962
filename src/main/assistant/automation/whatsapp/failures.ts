// The failures that more than one WhatsApp flow ends with.
import { AutomationError } from '../errors';

export const notLoggedInError = () =>
  new AutomationError('not_logged_in', 'WhatsApp belum login: pindai kode QR di aplikasi Halvana');

export const chatNotOpenError = () => new AutomationError('failed', 'chat tujuan tidak terbuka');

export const blockedChatError = () =>
  new AutomationError('unsupported', 'tidak bisa mengirim pesan ke chat ini (diblokir atau dibatasi)');
