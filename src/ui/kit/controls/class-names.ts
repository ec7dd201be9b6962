// Joins class names; of two that set the same thing, the later one wins. The style sheet has an order of its own, so the
// earlier one has to go.
import { type ClassValue, clsx } from 'clsx';
import { extendTailwindMerge } from 'tailwind-merge';

// The names of logic/theme that the merger cannot guess: it takes every unknown `text-…` or `shadow-…` for a colour.
const merge = extendTailwindMerge({
  extend: {
    theme: {
      text: ['micro', 'caption', 'body-sm', 'body', 'subtitle', 'title', 'headline', 'display'],
      shadow: ['low', 'mid', 'menu', 'dialog', 'focus'],
      spacing: ['menu-item', 'row', 'titlebar', 'topbar', 'card'],
      ease: ['spring'],
      animate: [() => true],
    },
  },
});

export const cn = (...classes: ClassValue[]): string => merge(clsx(classes));
