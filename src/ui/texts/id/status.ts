// The state of a service in one or two words.
export const status = {
  idle: 'Belum dimuat',
  loading: 'Memuat…',
  ready: 'Siap',
  error: 'Gagal dimuat',
  hibernated: 'Ditidurkan',
  notLoggedIn: 'Belum masuk',
  disabled: 'Nonaktif',
  proxyError: 'Proxy/VPN tidak tersambung',
  transferMove: 'Sedang dipindahkan',
  transferCopy: 'Sedang disalin',
  serviceLocked: 'Terkunci',
};
