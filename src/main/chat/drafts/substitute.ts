// Without the built-in chat nothing is typed that could be kept.
import { markSubstitute } from '../../base/substitutes/substitute';
import type { ChatDrafts } from './contract';

export const createChatDraftsSubstitute = (): ChatDrafts =>
  markSubstitute({ keepDrafts: () => false, keptDrafts: () => ({}) });
