// The entry of the main window's page. The last look is put on before anything is drawn.
import './theme/page.css';
import { startUi } from './boot/start-ui';
import { restoreAppearance, restoreTheme } from './theme/appearance';

restoreTheme();
restoreAppearance();
void startUi();
