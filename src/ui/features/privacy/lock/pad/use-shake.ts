// Shakes an element whenever the count rises.
import { useEffect, useRef } from 'react';
import { prefersReducedMotion } from '../../../../logic/theme/use-theme';

export function useShake(count: number) {
  const element = useRef<HTMLDivElement>(null);
  useEffect(() => {
    if (count === 0 || prefersReducedMotion()) return;
    element.current?.animate?.({ translate: ['0', '-8px', '7px', '-5px', '3px', '0'] }, 360);
  }, [count]);
  return element;
}
