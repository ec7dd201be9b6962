// The short line between two groups in the sidebar.
export const SidebarSeparator = () => <span aria-hidden className="my-2 h-px w-6 shrink-0 bg-line-strong" />;
