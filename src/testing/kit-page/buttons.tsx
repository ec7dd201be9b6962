// Buttons, switches and everything else that is pressed.
import { Bell, Plus, Settings } from 'lucide-react';
import { useState } from 'react';
import { Button, type ButtonSize, type ButtonVariant } from '../../ui/kit/controls/button';
import { Checkbox } from '../../ui/kit/controls/checkbox';
import { RadioCards } from '../../ui/kit/controls/radio-cards';
import { SegmentedControl } from '../../ui/kit/controls/segmented-control';
import { Spinner } from '../../ui/kit/controls/spinner';
import { Switch } from '../../ui/kit/controls/switch';
import { Row } from './row';

const VARIANTS: ButtonVariant[] = [
  'primary',
  'secondary',
  'ghost',
  'outline',
  'danger',
  'danger-soft',
  'accent',
  'link',
];
const SIZES: ButtonSize[] = ['xs', 'sm', 'md', 'lg'];
const ICON_SIZES: ButtonSize[] = ['icon', 'icon-sm', 'icon-xs'];

export function ButtonSection() {
  const [view, setView] = useState('all');
  const [mode, setMode] = useState('always');
  return (
    <>
      <Row label="variants">
        {VARIANTS.map((variant) => (
          <Button key={variant} variant={variant}>
            {variant}
          </Button>
        ))}
      </Row>
      <Row label="disabled">
        {VARIANTS.map((variant) => (
          <Button key={variant} variant={variant} disabled>
            {variant}
          </Button>
        ))}
      </Row>
      <Row label="sizes">
        {SIZES.map((size) => (
          <Button key={size} size={size} variant="primary">
            <Plus aria-hidden /> {size}
          </Button>
        ))}
        {ICON_SIZES.map((size) => (
          <Button key={size} size={size} variant="ghost" aria-label={size}>
            <Settings aria-hidden />
          </Button>
        ))}
        <Button variant="ghost" size="icon" aria-label="pressed" aria-pressed>
          <Bell aria-hidden />
        </Button>
        <Button variant="primary" disabled>
          <Spinner /> Menyimpan…
        </Button>
      </Row>
      <Row label="switch, checkbox">
        <Switch aria-label="off" />
        <Switch aria-label="on" defaultChecked />
        <Switch aria-label="off, disabled" disabled />
        <Switch aria-label="on, disabled" defaultChecked disabled />
        <Checkbox aria-label="off" />
        <Checkbox aria-label="on" defaultChecked />
        <Checkbox aria-label="on, disabled" defaultChecked disabled />
      </Row>
      <Row label="segments">
        <SegmentedControl
          label="View"
          value={view}
          onChange={setView}
          options={[
            { value: 'all', label: 'Semua' },
            { value: 'unread', label: 'Belum dibaca' },
            { value: 'muted', label: 'Dibisukan', icon: <Bell aria-hidden /> },
          ]}
        />
        <SegmentedControl
          label="View, small"
          size="sm"
          value={view}
          onChange={setView}
          options={[
            { value: 'all', label: 'Semua' },
            { value: 'unread', label: 'Belum dibaca' },
          ]}
        />
      </Row>
      <RadioCards
        ariaLabel="Sleep"
        columns={3}
        value={mode}
        onChange={setMode}
        options={[
          { value: 'always', title: 'Selalu aktif', description: 'Pesan baru langsung masuk.', icon: <Bell /> },
          { value: 'idle', title: 'Tidur saat menganggur', description: 'Menghemat memori.', disabled: true },
          { value: 'never', title: 'Jangan pernah muat', description: 'Hanya saat dibuka.', tone: 'danger' },
        ]}
      />
    </>
  );
}
