// The vendor account: the sign-in gate, the account page and what they announce.
export const account = {
  announce: {
    signedIn: 'Masuk sebagai {email}',
    memoryOnly:
      'Login tidak disimpan karena keyring sistem belum aktif; Anda perlu masuk lagi setiap kali membuka aplikasi.',
  },
  signOutCascade: {
    one: '{count} akun HV Chat tambahan ikut keluar. Riwayat chat tetap di PC ini.',
    other: '{count} akun HV Chat tambahan ikut keluar. Riwayat chat tetap di PC ini.',
  },
};
