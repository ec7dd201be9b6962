import type { tasks as twin } from '../id/tasks';

export const tasks: typeof twin = {
  title: 'Task manager',
  subtitle: 'CPU and memory use per service, refreshed every 2 seconds.',
  service: 'Service',
  status: 'Status',
  cpu: 'CPU',
  memory: 'Memory',
  actions: 'Actions',
  app: 'Halvana',
  appDetail: { one: 'App · {count} process', other: 'App · {count} processes' },
  total: 'Total',
  reload: 'Reload',
  hibernate: 'Sleep',
  wake: 'Wake',
  enable: 'Enable',
  notRunning: 'Not running',
  updated: 'Updated {time}',
  failed: 'Usage data isn’t available yet. Retrying…',
  hint: 'Put rarely used services to sleep to save memory.',
  empty: 'No services yet.',
};
