// Adding, changing, moving and removing services and workspaces.
export const addService = {
  failed: 'Gagal menambahkan layanan',
  customName: 'Layanan kustom',
};

export const serviceSettings = {
  removed: '{name} dihapus',
};

export const workspaces = {
  failed: 'Workspace gagal diubah',
  mutedToast: 'Notifikasi workspace “{name}” dibisukan',
  unmutedToast: 'Notifikasi workspace “{name}” dinyalakan',
  moved: '{service} dipindahkan ke {workspace}',
  movedOut: '{service} dikeluarkan dari workspace',
  editor: {
    failed: 'Workspace gagal disimpan',
  },
  removeDialog: {
    removed: 'Workspace “{name}” dihapus',
  },
};
