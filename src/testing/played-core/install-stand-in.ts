// Gives the page a core to talk to when a plain browser shows it. The address chooses the situation, for example
// ?scene=locked&theme=light&lang=en; scenes.ts lists them. In the console, and in scripts that take pictures,
// `standIn.push('toast', {kind: 'info', message: 'Halo'})` plays an event of the core.
import type { Settings } from '../../shared/app/settings';
import { SCENES, type Scene } from './scenes';
import { createStandInCore } from './stand-in-core';

const wanted = new URLSearchParams(location.search);
const name = wanted.get('scene') ?? 'everyday';
const scene: Scene = name in SCENES ? SCENES[name as keyof typeof SCENES] : SCENES.everyday;

const core = createStandInCore({
  ...scene,
  settings: {
    diagnostics: { telemetryNoticeSeen: true },
    ...scene.settings,
    language: (wanted.get('lang') ?? 'id') as Settings['language'],
    theme: (wanted.get('theme') ?? 'dark') as Settings['theme'],
  },
});
Object.assign(window, { hv: core.bridge, standIn: core });
