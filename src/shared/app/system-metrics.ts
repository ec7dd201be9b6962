// What each service costs the computer, as the task manager shows it. Figures have one decimal.
export type ProcessUse = {
  readonly pid: number;
  readonly cpuPercent: number;
  readonly memoryMB: number;
};

export type SystemMetrics = {
  /** The processes that belong to no service. */
  readonly app: ProcessUse & { readonly processCount: number };
  /** Services with a live process, the largest first. */
  readonly services: readonly (ProcessUse & { readonly serviceId: string })[];
  readonly totalMemoryMB: number;
  readonly sampledAt: string;
};
