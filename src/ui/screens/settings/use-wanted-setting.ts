// Brings the setting into view that a link or a search result leads to, and lets it light up for a moment.
import { type RefObject, useEffect } from 'react';
import { takeSettingsFocus, useSettingsFocusStore } from '../../logic/settings-focus/settings-focus';
import type { SettingsSection } from '../../logic/settings-focus/settings-sections';
import { prefersReducedMotion } from '../../logic/theme/use-theme';

const LOOK_EVERY_MS = 50;
/** Its page may still be loading; some settings only show in certain situations. */
const MAX_LOOKS = 20;
const FLASH_MS = 1_800;
/** With reduced motion the mark shows as a still ring. */
const MARKED_MS = 1_600;

function flashSettingAnchor(element: Element) {
  const isCalm = prefersReducedMotion();
  element.scrollIntoView({ block: 'center', behavior: isCalm ? 'instant' : 'smooth' });
  element.toggleAttribute('data-flash', true);
  setTimeout(() => element.removeAttribute('data-flash'), MARKED_MS);
  if (isCalm) return;
  const lit = {
    boxShadow: 'inset 0 0 0 2px var(--accent-text)',
    background: 'color-mix(in srgb, var(--accent) 14%, transparent)',
    borderRadius: '10px',
  };
  const out = { ...lit, boxShadow: 'inset 0 0 0 2px transparent', background: 'transparent' };
  element.animate([lit, { ...lit, offset: 0.65 }, out], { duration: FLASH_MS, easing: 'ease-out' });
}

export function useWantedSetting(pane: RefObject<HTMLElement | null>, section: SettingsSection) {
  const nonce = useSettingsFocusStore((state) => state.nonce);
  useEffect(() => {
    let looks = 0;
    const timer = setInterval(() => {
      const { focus } = useSettingsFocusStore.getState();
      const element = focus && pane.current?.querySelector(`[data-setting-anchor="${CSS.escape(focus)}"]`);
      if (element) flashSettingAnchor(element);
      if (!element && focus !== null && ++looks < MAX_LOOKS) return;
      takeSettingsFocus();
      clearInterval(timer);
    }, LOOK_EVERY_MS);
    return () => clearInterval(timer);
  }, [pane, section, nonce]);
}
