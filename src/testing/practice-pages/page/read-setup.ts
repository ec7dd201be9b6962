// The setup that the server wrote into the document.
import type { Setup } from '../model/setup';

export const readSetup = (): Setup => JSON.parse(decodeURIComponent(document.documentElement.dataset['setup'] ?? ''));
