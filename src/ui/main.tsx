// The entry of the main window's page. The last look is put on before anything is drawn.
import './logic/theme/page.css';
import { startUi } from './boot/start-ui';
import { restoreAppearance, restoreTheme } from './logic/theme/appearance';

restoreTheme();
restoreAppearance();
void startUi();
