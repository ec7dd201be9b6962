// The size of an element, in whole pixels.
import { useLayoutEffect, useRef, useState } from 'react';

export function useElementSize() {
  const ref = useRef<HTMLDivElement>(null);
  const [width, setWidth] = useState(0);
  const [height, setHeight] = useState(0);
  // Runs before the browser paints, so the size 0 of the first render is not seen. It runs once
  // per mount, so the ref must be on an element from the first render on.
  useLayoutEffect(() => {
    const element = ref.current;
    if (!element) return;
    const measure = () => {
      setWidth(element.clientWidth);
      setHeight(element.clientHeight);
    };
    measure();
    const observer = new ResizeObserver(measure);
    observer.observe(element);
    return () => observer.disconnect();
  }, []);
  return { ref, width, height };
}
