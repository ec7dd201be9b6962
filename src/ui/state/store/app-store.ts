// The main window's store. The functions that change it lie in the files beside this one, one for each slice.
import { initialAppState } from './app-state';
import { createUiStore } from './ui-store';

const browser = typeof navigator === 'undefined' ? { userAgent: '', language: '' } : navigator;

export const useAppStore = createUiStore(initialAppState(browser, Date.now()));
