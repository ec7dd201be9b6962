// The search field and the do-not-disturb button of the title bar.
export const titlebar = {
  search: 'Cari layanan atau perintah…',
  dnd: 'Jangan Ganggu',
  dndOn: 'Jangan Ganggu aktif — klik untuk mematikan',
  dndOff: 'Aktifkan Jangan Ganggu',
  dndScheduled: 'Jangan Ganggu terjadwal sedang berlangsung',
};
