// A core of its own process for tests: starts the desktop, prints its own and the browser's process id, and stays.
import { createHost } from '../../host/host';

const [appFolder = '', userDataFolder = ''] = process.argv.slice(2);
const host = createHost({ appFolder, userDataFolder });
host.app.onAllWindowsClosed(() => {});
await host.app.ready();
const window = host.createWindow({ kind: 'main', page: { partition: 'persist:kept' } });
await window.page?.load('about:blank').catch(() => {});
const browser = host.app.processMetrics().find(({ type }) => type === 'Browser');
console.log(process.pid, browser?.processId);
