// The main window's large dialogs, and what each is opened with. A new one takes a row here and one in
// shell/dialog-loaders.ts; the store needs no change.
export type DialogInputs = {
  palette: NoInput;
  /** `preset` is the catalog entry to set up at once. */
  addService: { preset: string | null };
  /** `focus` is the section to show. */
  serviceSettings: { id: string; focus: string };
  settings: { tab: string };
  /** The command to show. */
  activity: { commandId: string | null };
  tasks: NoInput;
  downloads: NoInput;
  shortcuts: NoInput;
  /** Without an id it makes a new workspace; `assign` is a service to put into it. */
  workspaceEditor: { id: string | null; assign: string | null };
  remove: { id: string };
  workspaceRemove: { id: string };
};

type NoInput = Record<string, never>;

export type DialogKind = keyof DialogInputs;
