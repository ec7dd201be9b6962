// Labels that only screen readers read.
export const a11y = {
  serviceItem: '{name}, {status}',
  closeDialog: 'Tutup dialog',
  notifications: 'Notifikasi',
  homeActive: 'Beranda (aktif)',
  progress: 'Kemajuan {value}%',
};
