// A page for development: every control of the kit in every state. `npm run dev:ui`, then open /kit-page/.
// The address chooses what is shown: ?theme=light&accent=rose&density=compact&lang=en&only=buttons
import { createRoot } from 'react-dom/client';
import { writeAppearanceAttributes, writeThemeAttribute } from '../../ui/logic/theme/appearance';
import { useAppStore } from '../../ui/state/store/app-store';
import { loadDictionary } from '../../ui/texts/dictionaries';
import { playTooltip } from '../played-core/played-tooltips';
import { CATALOG } from '../played-core/scenes';
import './kit-page.css';
import { KitPage } from './kit-page';

const wanted = new URLSearchParams(location.search);
const lang = wanted.get('lang') === 'en' ? 'en' : 'id';
const theme = wanted.get('theme') === 'light' ? 'light' : 'dark';
const accent = (wanted.get('accent') ?? 'violet') as 'violet';
const density = wanted.get('density') === 'compact' ? 'compact' : 'comfortable';

await loadDictionary(lang);
useAppStore.setState(({ settings }) => ({
  catalog: CATALOG,
  settings: { ...settings, theme, language: lang, appearance: { ...settings.appearance, accent, density } },
}));
writeThemeAttribute(document.documentElement, theme);
writeAppearanceAttributes(document.documentElement, { accent, density, reduceMotion: 'system' });

Object.assign(window, {
  hv: { send: (_: 'window:tooltip', ...tooltip: Parameters<typeof playTooltip>[0]) => playTooltip(tooltip) },
});
createRoot(document.getElementById('root') as HTMLElement).render(<KitPage only={wanted.get('only')} />);
