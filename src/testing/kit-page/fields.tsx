// Fields.
import { Globe, Lock, Wifi } from 'lucide-react';
import { useState } from 'react';
import { Disclosure } from '../../ui/kit/controls/disclosure';
import { InfoTip } from '../../ui/kit/controls/info-tip';
import { SelectField } from '../../ui/kit/controls/select-field';
import { TextInput } from '../../ui/kit/controls/text-input';

const NETWORKS = [
  {
    options: [{ value: '', label: 'Jaringan sistem', icon: <Wifi aria-hidden /> }],
  },
  {
    label: 'Profil',
    options: [
      { value: 'net-1', label: 'Kantor Jakarta', icon: <Globe aria-hidden />, hint: 'HTTPS' },
      { value: 'net-2', label: 'WireGuard rumah', icon: <Lock aria-hidden />, hint: '42 ms' },
      { value: 'net-3', label: 'Tidak tersedia', icon: <Globe aria-hidden />, disabled: true },
    ],
  },
];

export function FieldSection() {
  const [network, setNetwork] = useState('');
  return (
    <div className="grid grid-cols-3 gap-4">
      <TextInput aria-label="Empty" placeholder="Cari layanan" />
      <TextInput aria-label="Filled" defaultValue="Toko Sari Rasa" />
      <TextInput aria-label="Invalid" defaultValue="htp://contoh" aria-invalid />
      <TextInput aria-label="Disabled" defaultValue="Tidak bisa diubah" disabled />
      <SelectField ariaLabel="Network" testId="network" value={network} onChange={setNetwork} groups={NETWORKS} />
      <SelectField ariaLabel="Empty" value={null} onChange={() => {}} placeholder="Pilih…" size="sm" invalid />
      <Disclosure summary="Lanjutan" description="Untuk yang tahu caranya" defaultOpen>
        <p className="px-8 text-caption text-muted">Isi yang bisa disembunyikan.</p>
      </Disclosure>
      <p className="flex items-center gap-1 text-body-sm">
        Tidur otomatis
        <InfoTip
          label="Tidur otomatis"
          content="Layanan yang lama tidak dibuka ditutup sementara. Ia bangun lagi saat Anda membukanya."
          testId="tip"
        />
      </p>
    </div>
  );
}
