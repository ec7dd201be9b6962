// Adding, changing and removing services.
export const addService = {
  failed: 'Gagal menambahkan layanan',
  customName: 'Layanan kustom',
};

export const serviceSettings = {
  removed: '{name} dihapus',
};
