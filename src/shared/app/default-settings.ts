// What the settings are before anybody changes one. When the main window's page is built, the values are written in here
// in place of this line: the page draws itself without the schemas that they come from.
export { DEFAULT_SETTINGS } from './settings';
