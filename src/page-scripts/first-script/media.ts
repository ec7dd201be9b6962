// Tells the core what the page does with microphones, cameras and calls, and the page what the core wants.
import type { ServiceMediaMessage } from '../../shared/services/page-message-schemas';
import type { ServiceHello } from '../../shared/services/page-messages';
import { tellChosenDevices } from './chosen-devices';
import type { Core } from './core';
import type { Guards } from './guards';
import { createMediaReports } from './media-reports';

export function followMedia(guards: Guards, core: Core, settings: Promise<ServiceHello | null>) {
  const report = createMediaReports((message) => core.send('svc:media', [message]));
  guards.hear('mediaReported', async (message) => {
    if ((await settings)?.media.shim) report(message as ServiceMediaMessage);
  });
  // Without an answer the browser's own question decides.
  guards.answer('mayEnterFullscreen', () => core.ask('svc:fullscreen-allowed', []) !== false);
  tellChosenDevices(guards, core, settings);
}
