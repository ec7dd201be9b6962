// The looks and the languages that can be chosen from the palette.
import { CaseSensitive, Languages, Monitor, Moon, PanelLeft, Rows3, Sun } from 'lucide-react';
import { ACCENTS } from '../../../shared/app/accents';
import { toggleCompactSidebar, updateSettings } from '../../logic/actions/settings';
import { bilingualTexts, commandItem, type PaletteContext, type PaletteItem } from './palette-item';
import { CheckMark } from './service-items';

/**
 * Builds the palette's rows for theme, accent, density, sidebar and language. Themes and accents
 * get one row per choice, with a mark on the current one, while the other settings get a single
 * row that leads to the opposite state. The rows are made from the settings at the time of the
 * call and carry the value they will send, so they must be made anew after a change. None is
 * marked as opening a dialog, so the palette closes before the setting changes.
 */
const THEMES = [
  { theme: 'system', name: 'appearance.themeSystem', icon: <Monitor /> },
  { theme: 'dark', name: 'appearance.themeDark', icon: <Moon /> },
  { theme: 'light', name: 'appearance.themeLight', icon: <Sun /> },
] as const;

export function appearanceItems(context: PaletteContext): PaletteItem[] {
  const { settings } = context.app;
  const { t, lang } = context.translator;
  // Renamed because accent is the name of the loop variable below.
  const { accent: ownAccent, density, sidebarLabels } = settings.appearance;
  const isCompact = density === 'compact';

  // The mark follows the stored setting, not what is on the screen: with 'system' chosen on a dark
  // desktop, the system row has it and the dark row does not.
  const themes = THEMES.map(
    ({ theme, name, icon }): PaletteItem => ({
      group: 'appearance',
      value: `theme:${theme}`,
      label: t('palette.actions.theme', { name: t(name) }),
      keywords: [...bilingualTexts(name), 'theme', 'tema'],
      icon,
      right: settings.theme === theme && <CheckMark />,
      onSelect: () => void updateSettings({ theme }),
    }),
  );
  // The accent's id is among the keywords besides its translated names, so the internal name finds
  // the row as well.
  const accents = ACCENTS.map(
    (accent): PaletteItem => ({
      group: 'appearance',
      value: `accent:${accent}`,
      label: t('palette.actions.accent', { name: t(`appearance.accents.${accent}`) }),
      keywords: ['accent', 'aksen', 'warna', 'color', accent, ...bilingualTexts(`appearance.accents.${accent}`)],
      icon: <span data-accent={accent} className="size-3 rounded-full bg-accent" />,
      right: ownAccent === accent && <CheckMark />,
      // Sends the accent alone, without the other fields of appearance.
      onSelect: () => void updateSettings({ appearance: { accent } }),
    }),
  );

  return [
    ...themes,
    ...accents,
    commandItem('appearance', context, {
      value: 'appearance:density',
      key: isCompact ? 'densityComfortable' : 'densityCompact',
      otherKey: isCompact ? 'densityCompact' : 'densityComfortable',
      icon: <Rows3 />,
      words: ['density', 'kepadatan'],
      // The value is fixed when the row is made. With 'compact' stored, the row is labelled by
      // densityComfortable and sends 'comfortable'. Any other stored value leads to 'compact'.
      onSelect: () => void updateSettings({ appearance: { density: isCompact ? 'comfortable' : 'compact' } }),
    }),
    commandItem('appearance', context, {
      value: 'appearance:labels',
      key: sidebarLabels ? 'labelsOff' : 'labelsOn',
      otherKey: sidebarLabels ? 'labelsOn' : 'labelsOff',
      icon: <CaseSensitive />,
      words: ['label', 'nama'],
      // Label and value come from the same reading of the setting, so they agree: labels shown
      // means labelsOff and false.
      onSelect: () => void updateSettings({ appearance: { sidebarLabels: !sidebarLabels } }),
    }),
    commandItem('appearance', context, {
      value: 'action:sidebar',
      key: 'sidebar',
      icon: <PanelLeft />,
      shortcut: 'toggle-sidebar',
      // Unlike the two rows above, this one passes no value and leaves the direction to the
      // toggle.
      onSelect: () => void toggleCompactSidebar(),
    }),
    commandItem('appearance', context, {
      value: 'action:language',
      key: 'language',
      icon: <Languages />,
      words: ['language', 'bahasa'],
      // A switch between two languages: 'id' becomes 'en', and anything else becomes 'id'. A third
      // language would need rows of its own.
      onSelect: () => void updateSettings({ language: lang === 'id' ? 'en' : 'id' }),
    }),
  ];
}
