// Words that many screens share.
export const common = {
  appName: 'Halvana',
  cancel: 'Batal',
  close: 'Tutup',
  done: 'Selesai',
  back: 'Kembali',
  retry: 'Coba lagi',
  remove: 'Hapus',
  reset: 'Atur ulang',
  copy: 'Salin',
  copied: 'Disalin',
  loading: 'Memuat…',
  escToClose: 'untuk menutup',
  next: 'Lanjut',
  save: 'Simpan',
  info: 'Info',
};
