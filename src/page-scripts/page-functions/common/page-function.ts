// The frame of every page function: one request names an operation, and brings the table of selectors with it.

export function definePageFunction<Selectors, Operations extends object>(operate: (sel: Selectors) => Operations) {
  return (request: { op: string; sel: Selectors }): unknown => {
    const operations = operate(request.sel) as Record<string, (fields: object) => unknown>;
    return Object.hasOwn(operations, request.op) ? operations[request.op]?.(request) : undefined;
  };
}
