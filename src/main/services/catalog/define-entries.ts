// Finishes the entries of one category: what most services have in common needs no line in theirs.

import type { CommandType } from '../../../shared/assistant/command-types';
import { deepFreeze } from '../../../shared/base/deep-freeze';
import type { ServiceCategory, ServiceDefinition } from '../../../shared/services/catalog';
import type { DrawnIcon } from './icon-drawing';

const BASIC_CAPS: readonly CommandType[] = ['unread.list', 'service.list'];

const COMMON = {
  capabilities: BASIC_CAPS,
  allowCustomUrl: false,
  lifecycle: 'chat',
  userAgent: 'chrome',
  loginDetector: null,
} as const satisfies Partial<ServiceDefinition>;

type Drawn = 'icon' | 'color';
export type CatalogEntry = Omit<ServiceDefinition, keyof typeof COMMON | Drawn | 'category'> &
  Partial<Pick<ServiceDefinition, keyof typeof COMMON>> & { icon: DrawnIcon };

/** Keywords are written as searches compare them: lower case, single blanks, none twice. */
export const defineEntries = (
  category: ServiceCategory,
  entries: readonly CatalogEntry[],
): readonly ServiceDefinition[] =>
  deepFreeze(
    entries.map(({ icon, ...entry }) => ({
      ...COMMON,
      ...entry,
      ...icon,
      category,
      allowedHosts: [...new Set(entry.allowedHosts)], // the shared sets overlap
    })),
  );
