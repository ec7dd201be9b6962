// Whatever opens: menus, dialogs, tooltips and toasts.
import { Bell, Copy, LogOut, Moon, Pencil, Trash2 } from 'lucide-react';
import { useState } from 'react';
import { Button } from '../../ui/kit/controls/button';
import { ContextMenuArea } from '../../ui/kit/controls/context-menu-area';
import { DropdownMenu } from '../../ui/kit/controls/dropdown-menu';
import { InfoTip } from '../../ui/kit/controls/info-tip';
import { MenuCheckItem, MenuItem, MenuLabel, MenuSeparator, MenuSub } from '../../ui/kit/controls/menu';
import { TextInput } from '../../ui/kit/controls/text-input';
import { Tooltip } from '../../ui/kit/controls/tooltip';
import { ConfirmDialog } from '../../ui/kit/dialogs/confirm-dialog';
import {
  DialogBody,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogRoot,
  DialogTitle,
} from '../../ui/kit/dialogs/dialog';
import { TitleBarToastSlot } from '../../ui/kit/toasts/title-bar-toast';
import { ToastLane } from '../../ui/kit/toasts/toast-lane';
import { toast } from '../../ui/logic/toasts/toast-queue';
import { Row } from './row';

export function OverlaySection() {
  const [open, setOpen] = useState<'dialog' | 'confirm' | null>(null);
  const close = (isOpen: boolean) => !isOpen && setOpen(null);
  return (
    <>
      <div className="fixed inset-x-0 top-0 flex h-titlebar justify-center px-40">
        <TitleBarToastSlot />
      </div>
      <div className="flex h-topbar items-center rounded-lg border border-line bg-surface px-4">
        <span className="font-medium">Bilah atas</span>
        <ToastLane className="flex-1" />
      </div>
      <Row label="narrow lanes">
        {[300, 200, 140].map((width) => (
          <div
            key={width}
            className="flex h-topbar items-center rounded-lg border border-line bg-surface"
            style={{ width }}
          >
            <ToastLane className="flex-1" />
          </div>
        ))}
      </Row>
      <Row label="toasts">
        <Button onClick={() => toast.success('Pengaturan disimpan')}>success</Button>
        <Button
          onClick={() =>
            toast.error('Layanan gagal dibuka', 'Server tidak menjawab dalam 30 detik.', {
              action: { label: 'Coba lagi', onClick() {} },
            })
          }
        >
          error
        </Button>
        <Button onClick={() => toast.progress('Memindahkan sesi…', { duration: 0 })}>progress</Button>
      </Row>
      <Row label="menus">
        <DropdownMenu trigger={<Button>Menu</Button>} testId="menu">
          <MenuLabel>Toko Sari Rasa</MenuLabel>
          <MenuItem icon={<Pencil aria-hidden />} hint="F2">
            Ubah nama
          </MenuItem>
          <MenuItem icon={<Copy aria-hidden />} disabled>
            Salin alamat
          </MenuItem>
          <MenuCheckItem icon={<Bell aria-hidden />} checked>
            Notifikasi
          </MenuCheckItem>
          <MenuSeparator />
          <MenuItem icon={<Trash2 aria-hidden />} destructive>
            Hapus layanan
          </MenuItem>
        </DropdownMenu>
        <ContextMenuArea
          content={
            <>
              <MenuLabel>Toko Sari Rasa</MenuLabel>
              <MenuItem icon={<Pencil aria-hidden />}>Ubah nama</MenuItem>
              <MenuCheckItem icon={<Bell aria-hidden />} checked>
                Notifikasi
              </MenuCheckItem>
              <MenuSub icon={<Moon aria-hidden />} label="Tunda notifikasi">
                <MenuItem>1 jam</MenuItem>
                <MenuItem>Sampai besok</MenuItem>
              </MenuSub>
              <MenuSeparator />
              <MenuItem icon={<LogOut aria-hidden />} destructive>
                Keluar
              </MenuItem>
            </>
          }
        >
          <Button variant="ghost">Klik kanan</Button>
        </ContextMenuArea>
        <Tooltip content="Muat ulang" keys={['Ctrl', 'R']}>
          <Button>Tooltip</Button>
        </Tooltip>
      </Row>
      <Row label="dialogs">
        <Button onClick={() => setOpen('dialog')}>Dialog</Button>
        <Button variant="danger-soft" onClick={() => setOpen('confirm')}>
          Hapus…
        </Button>
      </Row>
      <DialogRoot open={open === 'dialog'} onOpenChange={close}>
        <DialogContent>
          <DialogHeader>
            <DialogTitle>Ubah layanan</DialogTitle>
            <DialogDescription>Nama ini hanya terlihat di komputer Anda.</DialogDescription>
          </DialogHeader>
          <DialogBody className="flex flex-col gap-3">
            <TextInput aria-label="Nama" defaultValue="Toko Sari Rasa" />
            <p className="flex items-center gap-1 text-caption text-muted">
              Nama untuk bilah samping{' '}
              <InfoTip label="Nama" content="Paling banyak 128 karakter." testId="dialog-tip" />
            </p>
          </DialogBody>
          <DialogFooter>
            <Button onClick={() => setOpen(null)}>Batal</Button>
            <Button variant="primary" onClick={() => toast.success('Pengaturan disimpan')}>
              Simpan
            </Button>
          </DialogFooter>
        </DialogContent>
      </DialogRoot>
      <ConfirmDialog
        open={open === 'confirm'}
        onOpenChange={close}
        title="Hapus Toko Sari Rasa?"
        description="Anda keluar dari akunnya, dan datanya di komputer ini dihapus."
        confirmLabel="Hapus layanan"
        onConfirm={() => new Promise((resolve) => setTimeout(resolve, 2_000))}
      />
    </>
  );
}
