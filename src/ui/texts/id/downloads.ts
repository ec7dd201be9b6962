// The download list and the toasts about it.
export const downloads = {
  button: 'Unduhan',
  buttonActive: { one: '{count} unduhan berjalan', other: '{count} unduhan berjalan' },
  open: 'Buka',
  openFailed: 'Berkas tidak bisa dibuka',
  completedToast: '{name} selesai diunduh',
  failedToast: 'Unduhan {name} gagal',
};
