// The entry of the main window's page.
import { createRoot } from 'react-dom/client';
import { getBridge, hasBridge } from './bridge/bridge';

const root = createRoot(document.getElementById('root')!);
const info = hasBridge() ? await getBridge().invoke('app:info') : null;
root.render(<pre>{JSON.stringify(info, null, 2)}</pre>);
