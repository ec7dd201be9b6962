// The start of the window in which a person picks what a service may show. It looks like the main window's page, whose
// storage it shares.
import '../../logic/theme/page.css';
import { createRoot } from 'react-dom/client';
import type { PickerBridge } from '../../../shared/sharing/screen-share';
import { restoreAppearance, restoreTheme } from '../../logic/theme/appearance';
import { PickerScreen } from './picker-screen';
import { createPickerActions } from './picker-store';
import { pickerLang, t } from './picker-translator';

restoreTheme();
restoreAppearance();
document.documentElement.lang = pickerLang;

const { hvPicker } = globalThis as { hvPicker?: PickerBridge };
const root = createRoot(document.getElementById('root') as HTMLElement);
if (hvPicker) {
  const actions = createPickerActions(hvPicker);
  actions.start();
  root.render(<PickerScreen actions={actions} />);
} else root.render(<p role="alert">{t('results.failed')}</p>);
