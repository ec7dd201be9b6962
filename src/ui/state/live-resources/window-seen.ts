// Whether the person has the window before them, whichever of its pages has the keyboard.
import { createCoreResource } from './live-resource';

export const windowSeenResource = createCoreResource('window:isSeen', 'window:seenChanged');
