// Messages and progress.
import { Download } from 'lucide-react';
import { Button } from '../../ui/kit/controls/button';
import { Callout } from '../../ui/kit/controls/callout';
import { InlineBanner } from '../../ui/kit/controls/inline-banner';
import { KeysTemplate } from '../../ui/kit/controls/keys-template';
import { ProgressBar } from '../../ui/kit/controls/progress-bar';
import { ProgressRing } from '../../ui/kit/controls/progress-ring';
import { Spinner } from '../../ui/kit/controls/spinner';
import { Row } from './row';

const TONES = ['info', 'success', 'warning', 'danger', 'neutral'] as const;
const BANNERS = ['accent', 'success', 'warning', 'danger'] as const;

export const MessageSection = () => (
  <>
    <div className="grid grid-cols-2 gap-3">
      {TONES.map((tone) => (
        <Callout
          key={tone}
          tone={tone}
          title="Sertifikat tidak dikenal"
          action={
            tone === 'danger' && (
              <>
                <Button size="sm">Coba lagi</Button>
                <Button size="sm" variant="ghost">
                  Rincian
                </Button>
              </>
            )
          }
        >
          Halaman ini memakai sertifikat yang tidak bisa diperiksa.
        </Callout>
      ))}
    </div>
    <div className="overflow-hidden rounded-lg border border-line">
      {BANNERS.map((tone) => (
        <InlineBanner
          key={tone}
          tone={tone}
          icon={<Download aria-hidden />}
          actions={<Button size="xs">Pasang</Button>}
          onDismiss={() => {}}
          dismissLabel="Tutup"
        >
          Pembaruan 1.4.0 siap dipasang.
        </InlineBanner>
      ))}
    </div>
    <Row label="bars">
      {[0, 0.35, 1, null].map((value) => (
        <ProgressBar key={String(value)} value={value} label="Kemajuan" className="w-48" />
      ))}
    </Row>
    <Row label="rings, spinner">
      {[0, 0.35, 0.8, null].map((value) => (
        <ProgressRing key={String(value)} value={value} />
      ))}
      <Spinner label="Memuat" />
      <KeysTemplate template="Tekan {keys} untuk mencari" keys={['Ctrl', 'K']} />
    </Row>
  </>
);
