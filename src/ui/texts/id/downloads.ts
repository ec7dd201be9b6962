// The download list and the toasts about it.
export const downloads = {
  open: 'Buka',
  openFailed: 'Berkas tidak bisa dibuka',
  completedToast: '{name} selesai diunduh',
  failedToast: 'Unduhan {name} gagal',
};
