// The pieces that settings pages share.
import { Inbox, Pencil, Trash2 } from 'lucide-react';
import { Button } from '../../ui/kit/controls/button';
import { MenuItem, MenuSeparator } from '../../ui/kit/controls/menu';
import { CopyButton } from '../../ui/kit/settings-widgets/copy-button';
import { EmptyState } from '../../ui/kit/settings-widgets/empty-state';
import { KeyValueList } from '../../ui/kit/settings-widgets/key-value-list';
import { LoadingRows } from '../../ui/kit/settings-widgets/loading-rows';
import { OverflowMenu } from '../../ui/kit/settings-widgets/overflow-menu';
import { PasswordStrengthMeter } from '../../ui/kit/settings-widgets/password-strength-meter';
import { StatusDot } from '../../ui/kit/settings-widgets/status-dot';
import { Row } from './row';

const SCORES = [0, 1, 2, 3, 4] as const;
const TONES = ['success', 'warning', 'danger', 'accent', 'muted'] as const;

export const WidgetSection = () => (
  <>
    <div className="grid grid-cols-2 items-start gap-4">
      <div className="rounded-xl border border-line bg-surface">
        <EmptyState
          icon={<Inbox aria-hidden />}
          title="Belum ada profil jaringan"
          body="Dengan profil, setiap layanan bisa memakai proxy atau VPN sendiri."
          action={<Button variant="primary">Tambah profil</Button>}
        />
      </div>
      <div className="flex flex-col gap-4 rounded-xl border border-line bg-surface p-card">
        <LoadingRows />
        <KeyValueList
          items={[
            { label: 'Alamat', value: '10.8.0.2', mono: true },
            { label: 'Server', value: 'Jakarta' },
          ]}
        />
        {SCORES.map((score) => (
          <PasswordStrengthMeter key={score} score={score} label={`Kekuatan: ${score}`} />
        ))}
      </div>
    </div>
    <Row label="dots, copy, more">
      {TONES.map((tone) => (
        <StatusDot key={tone} tone={tone} pulse={tone === 'accent'} />
      ))}
      <CopyButton text="halvana" />
      <OverflowMenu label="Lainnya">
        <MenuItem icon={<Pencil aria-hidden />}>Ubah</MenuItem>
        <MenuSeparator />
        <MenuItem icon={<Trash2 aria-hidden />} destructive>
          Hapus
        </MenuItem>
      </OverflowMenu>
    </Row>
  </>
);
