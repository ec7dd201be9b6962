// What the core tells people about network profiles, in both languages.
import { createLookup, type TextTable } from '../../../base/texts/text-lookup';

const networkTexts = {
  'net.unreachable': {
    id: 'Server proxy tidak bisa dihubungi. Periksa alamat, port, dan koneksi internet.',
    en: 'Cannot reach the proxy server. Check the address, port, and your internet connection.',
  },
  'net.auth': {
    id: 'Proxy menolak nama pengguna atau kata sandi.',
    en: 'The proxy rejected the username or password.',
  },
  'net.timeout': { id: 'Proxy tidak menjawab dalam batas waktu.', en: 'The proxy did not respond in time.' },
  'net.dns': {
    id: 'Alamat proxy tidak ditemukan (DNS). Periksa nama host.',
    en: 'The proxy address could not be found (DNS). Check the host name.',
  },
  'net.tunnel': { id: 'Terowongan VPN WireGuard gagal tersambung.', en: 'The WireGuard VPN tunnel failed to connect.' },
  'net.config': {
    id: 'Profil jaringan belum lengkap atau tidak valid.',
    en: 'The network profile is incomplete or invalid.',
  },
  'net.unknown': { id: 'Koneksi lewat profil ini gagal.', en: 'The connection through this profile failed.' },
  'net.offline': {
    id: 'Komputer ini tidak tersambung ke internet.',
    en: 'This computer is not connected to the internet.',
  },
  'net.proxyCert': {
    id: 'Sertifikat proxy HTTPS tidak valid atau tidak tepercaya.',
    en: 'The HTTPS proxy certificate is invalid or not trusted.',
  },
  'net.notSocks': {
    id: 'Server di alamat itu bukan proxy SOCKS5.',
    en: 'The server at that address is not a SOCKS5 proxy.',
  },
  'net.notHttp': {
    id: 'Server di alamat itu bukan proxy HTTP.',
    en: 'The server at that address is not an HTTP proxy.',
  },
  'net.socksNeedsAuth': {
    id: 'Proxy SOCKS5 ini meminta nama pengguna dan kata sandi.',
    en: 'This SOCKS5 proxy requires a username and password.',
  },
  'net.targetUnreachable': {
    id: 'Tersambung ke proxy, tetapi proxy tidak bisa menghubungi server uji.',
    en: 'Connected to the proxy, but it cannot reach the test server.',
  },
  'net.testServerBusy': {
    id: 'Server uji sedang sibuk. Coba lagi sebentar lagi.',
    en: 'The test server is busy. Try again shortly.',
  },
  'net.testServerBad': {
    id: 'Server uji mengirim jawaban yang tidak terduga.',
    en: 'The test server sent an unexpected response.',
  },
  'net.tunnelMissing': {
    id: 'Komponen VPN (hv-tunnel) tidak ditemukan. Pasang ulang aplikasi.',
    en: 'The VPN component (hv-tunnel) is missing. Reinstall the app.',
  },
  'net.tunnelStart': {
    id: 'Komponen VPN (hv-tunnel) gagal dijalankan.',
    en: 'The VPN component (hv-tunnel) failed to start.',
  },
  'net.tunnelNotReady': {
    id: 'Terowongan VPN belum siap dalam 20 detik.',
    en: 'The VPN tunnel was not ready within 20 seconds.',
  },
  'net.tunnelConfig': {
    id: 'Komponen VPN menolak konfigurasi WireGuard.',
    en: 'The VPN component rejected the WireGuard configuration.',
  },
  'net.tunnelHandshake': {
    id: 'Server VPN tidak menjawab. Pastikan berkas .conf masih berlaku, atau minta yang baru dari penyedia VPN Anda.',
    en: 'The VPN server is not responding. Make sure the .conf file is still valid, or ask your VPN provider for a new one.',
  },
  'net.tunnelMissingWin': {
    id: 'Komponen VPN (hv-tunnel) tidak ditemukan. Antivirus mungkin mengarantinanya: pulihkan hv-tunnel.exe dari karantina lalu izinkan, atau pasang ulang aplikasi.',
    en: 'The VPN component (hv-tunnel) is missing. Your antivirus may have quarantined it: restore hv-tunnel.exe from quarantine and allow it, or reinstall the app.',
  },
  'net.tunnelStartWin': {
    id: 'Komponen VPN (hv-tunnel) gagal dijalankan. Antivirus mungkin memblokirnya: izinkan hv-tunnel.exe di antivirus Anda, lalu coba lagi.',
    en: 'The VPN component (hv-tunnel) failed to start. Your antivirus may be blocking it: allow hv-tunnel.exe in your antivirus, then try again.',
  },
  'net.tunnelUnstable': {
    id: 'Komponen VPN berhenti berulang kali, jadi dijeda. Muat ulang layanan atau uji profil ini untuk menjalankannya kembali.',
    en: 'The VPN component kept stopping, so it was paused. Reload the service or test this profile to start it again.',
  },
  'net.tunnelVersion': {
    id: 'Instalasi aplikasi belum lengkap (versi komponen VPN berbeda). Pasang ulang aplikasi.',
    en: 'The app installation is incomplete (the VPN component is a different version). Reinstall the app.',
  },
  'net.testServerBlocked': {
    id: 'Server uji menolak IP profil ini (perlindungan Cloudflare); proxy mungkin tetap berfungsi.',
    en: 'The test server rejected this profile’s IP (Cloudflare protection); the proxy may still work.',
  },
  'net.defaultRestored': {
    id: 'Berkas pengaturan rusak; profil jaringan bawaan dipulihkan agar layanan tetap memakai proxy/VPN.',
    en: 'The settings file was damaged; the default network profile was restored so services keep using the proxy/VPN.',
  },
  'net.tunnelCrashed': {
    id: 'Komponen VPN berhenti tiba-tiba; sedang dijalankan ulang.',
    en: 'The VPN component stopped unexpectedly; restarting it.',
  },
  'net.verifyFailed': {
    id: 'Proxy tidak terpasang dengan benar; koneksi dihentikan agar alamat IP asli Anda tidak bocor.',
    en: 'The proxy was not applied correctly; the connection was stopped so your real IP address does not leak.',
  },
  'net.profileMissing': {
    id: 'Profil jaringan layanan ini sudah tidak ada. Pilih profil lain di pengaturan layanan.',
    en: "This service's network profile no longer exists. Choose another profile in the service settings.",
  },
  'net.secretsUnavailable': {
    id: 'Kata sandi atau konfigurasi yang tersimpan tidak bisa dibuka karena penyimpanan aman sistem (keyring) tidak tersedia.',
    en: 'The saved password or configuration cannot be opened because the system secure storage (keyring) is unavailable.',
  },
  'net.secretsUnreadable': {
    id: 'Kata sandi atau konfigurasi yang tersimpan tidak bisa dibaca di komputer ini. Isi lagi di profil.',
    en: 'The saved password or configuration cannot be read on this computer. Enter it again in the profile.',
  },
  'net.wireguardMissing': {
    id: 'Profil WireGuard ini belum punya konfigurasi di komputer ini. Impor berkas .conf.',
    en: 'This WireGuard profile has no configuration on this computer yet. Import a .conf file.',
  },

  'val.name': { id: 'Nama profil harus 1–64 karakter.', en: 'The profile name must be 1–64 characters.' },
  'val.hostRequired': { id: 'Isi alamat server proxy.', en: 'Enter the proxy server address.' },
  'val.host': {
    id: 'Alamat proxy tidak valid. Isi nama host atau alamat IP.',
    en: 'Invalid proxy address. Enter a host name or an IP address.',
  },
  'val.portRequired': { id: 'Isi port proxy.', en: 'Enter the proxy port.' },
  'val.port': { id: 'Port harus berupa angka 1 sampai 65535.', en: 'The port must be a number from 1 to 65535.' },
  'val.username': {
    id: 'Nama pengguna proxy tidak valid (maks. 255 byte, tanpa karakter kontrol atau titik dua).',
    en: 'Invalid proxy username (max 255 bytes, no control characters or colons).',
  },
  'val.password': {
    id: 'Kata sandi proxy tidak valid (maks. 255 byte, tanpa karakter kontrol).',
    en: 'Invalid proxy password (max 255 bytes, no control characters).',
  },
  'val.passwordWithoutUser': { id: 'Kata sandi memerlukan nama pengguna.', en: 'A password needs a username.' },
  'val.bypass': { id: 'Pengecualian tidak valid: {entry}', en: 'Invalid bypass rule: {entry}' },
  'val.bypassAll': {
    id: 'Pengecualian "{entry}" cocok dengan semua alamat, sehingga profil tidak berguna.',
    en: 'The bypass rule "{entry}" matches every address, which makes the profile useless.',
  },
  'val.bypassTooMany': { id: 'Maksimal 100 pengecualian.', en: 'At most 100 bypass rules are allowed.' },
  'val.timezone': {
    id: 'Zona waktu tidak dikenal. Pakai nama IANA, mis. Asia/Jakarta.',
    en: 'Unknown time zone. Use an IANA name, e.g. Asia/Jakarta.',
  },
  'val.acceptLanguage': {
    id: 'Bahasa (Accept-Language) tidak valid. Contoh: id-ID,id;q=0.9,en;q=0.8',
    en: 'Invalid language (Accept-Language). Example: en-US,en;q=0.9,id;q=0.8',
  },
  'val.wireguardRequired': {
    id: 'Profil WireGuard memerlukan konfigurasi.',
    en: 'A WireGuard profile needs a configuration.',
  },
  'val.maxProfiles': {
    id: 'Batas {max} profil jaringan sudah tercapai.',
    en: 'The limit of {max} network profiles has been reached.',
  },
  'val.secureStorage': {
    id: 'Kata sandi atau konfigurasi tidak bisa disimpan karena penyimpanan aman sistem (keyring) tidak tersedia.',
    en: 'The password or configuration cannot be saved because the system secure storage (keyring) is unavailable.',
  },
  'val.notFound': { id: 'Profil jaringan tidak ditemukan.', en: 'Network profile not found.' },
  'val.invalid': { id: 'Data profil jaringan tidak valid.', en: 'The network profile is not valid.' },
  'val.fileTooLarge': { id: 'Berkas terlalu besar (maks. 16 KiB).', en: 'The file is too large (max 16 KiB).' },
  'val.fileNotText': { id: 'Berkas ini bukan berkas teks.', en: 'This is not a text file.' },
  'val.fileRead': { id: 'Berkas tidak bisa dibaca.', en: 'The file could not be read.' },
  'val.importExpired': {
    id: 'Berkas WireGuard yang diimpor sudah kedaluwarsa atau sudah dipakai. Impor berkas .conf lagi.',
    en: 'The imported WireGuard file has expired or was already used. Import the .conf file again.',
  },
  'val.reassignTarget': {
    id: 'Profil pengganti tidak ada. Pilih profil lain.',
    en: 'The replacement profile does not exist. Choose another profile.',
  },

  'wg.line': { id: 'Baris {line}: {msg}', en: 'Line {line}: {msg}' },
  'wg.peer': { id: '[Peer] ke-{peer}: {msg}', en: '[Peer] #{peer}: {msg}' },
  'wg.empty': { id: 'Konfigurasi WireGuard kosong.', en: 'The WireGuard configuration is empty.' },
  'wg.tooLarge': {
    id: 'Konfigurasi WireGuard terlalu besar (maks. 16 KiB).',
    en: 'The WireGuard configuration is too large (max 16 KiB).',
  },
  'wg.binary': {
    id: 'Konfigurasi berisi karakter yang tidak sah (bukan berkas teks).',
    en: 'The configuration contains invalid characters (not a text file).',
  },
  'wg.outsideSection': {
    id: 'kunci di luar bagian; mulai dengan [Interface] atau [Peer].',
    en: 'key outside of a section; start with [Interface] or [Peer].',
  },
  'wg.unknownSection': {
    id: 'bagian tidak dikenal (hanya [Interface] dan [Peer]).',
    en: 'unknown section (only [Interface] and [Peer]).',
  },
  'wg.badLine': { id: 'baris harus berbentuk Kunci = Nilai.', en: 'the line must look like Key = Value.' },
  'wg.unknownKey': { id: 'kunci {key} tidak dikenal.', en: 'unknown key {key}.' },
  'wg.unrecognized': { id: 'baris tidak dikenali.', en: 'unrecognized line.' },
  'wg.duplicateKey': { id: '{key} ditulis lebih dari sekali.', en: '{key} appears more than once.' },
  'wg.duplicateInterface': {
    id: 'bagian [Interface] ditulis lebih dari sekali.',
    en: 'the [Interface] section appears more than once.',
  },
  'wg.missingInterface': { id: 'Bagian [Interface] tidak ada.', en: 'The [Interface] section is missing.' },
  'wg.missingPeer': { id: 'Bagian [Peer] tidak ada.', en: 'The [Peer] section is missing.' },
  'wg.missingKey': { id: '{key} wajib diisi.', en: '{key} is required.' },
  'wg.badKey': {
    id: '{key} harus kunci base64 32 byte (44 karakter).',
    en: '{key} must be a base64 32-byte key (44 characters).',
  },
  'wg.zeroKey': { id: '{key} tidak boleh nol semua.', en: '{key} must not be all zeros.' },
  'wg.badValue': { id: 'nilai {key} tidak valid.', en: 'invalid {key} value.' },
  'wg.tooMany': { id: 'terlalu banyak entri {key}.', en: 'too many {key} entries.' },
  'wg.tooManyPeers': { id: 'terlalu banyak bagian [Peer] (maks. 64).', en: 'too many [Peer] sections (max 64).' },
  'wg.ownPeer': {
    id: 'PublicKey peer sama dengan kunci publik interface sendiri.',
    en: "A peer's PublicKey equals the interface's own public key.",
  },
  'wg.duplicatePeer': { id: 'Dua peer memakai PublicKey yang sama.', en: 'Two peers use the same PublicKey.' },
  'wg.mtuIpv6': {
    id: 'MTU minimal 1280 bila ada Address IPv6.',
    en: 'MTU must be at least 1280 when an IPv6 Address is used.',
  },

  'dialog.importTitle': { id: 'Impor konfigurasi WireGuard', en: 'Import WireGuard configuration' },
  'dialog.filterConf': { id: 'Konfigurasi WireGuard', en: 'WireGuard configuration' },
} satisfies TextTable;

/**
 * Taken from the table itself, so a misspelt key does not compile. This works because the table
 * uses `satisfies`, which checks its shape but keeps the exact keys; a type annotation could widen
 * them. `networkError` builds its default key as `net.` plus the code, so each of the seven codes
 * needs an entry: without `net.dns`, the code `dns` would no longer type-check. The keys also
 * serve as the messages of `SetupFailure` and `EndpointStartError`, so renaming one changes what
 * those errors say.
 */
export type NetworkTextKey = keyof typeof networkTexts;
/**
 * `describeError` calls it with the language and a key, and passes no values for placeholders.
 * That suits the `net.` texts, none of which has one; a text such as `val.bypass` needs its
 * `{entry}` from the caller. On Windows `describeError` swaps two keys before the call:
 * `net.tunnelStart` becomes `net.tunnelStartWin`, and `net.tunnelMissing` becomes
 * `net.tunnelMissingWin`. A change to one text of such a pair therefore usually concerns the other
 * as well.
 */
export const nt = createLookup(networkTexts);
