// Asks the page function of a service for one of its operations.
import type { PageDriver } from './page-driver';

/** A service's page function with its selector table. `operations` exists only as a type. */
export type PageAgent<Operations> = { readonly fn: string; readonly sel: object; readonly operations?: Operations };

type Fields<Operation> = Operation extends (...fields: infer Given) => unknown ? Given : never;
export type AnswerOf<Operation> = Operation extends (...fields: never) => infer Answer ? Awaited<Answer> : never;
export type PageCall<Operations> = <Name extends keyof Operations>(
  op: Name,
  ...fields: Fields<Operations[Name]>
) => Promise<AnswerOf<Operations[Name]>>;

export function pageCalls<Operations>(
  driver: Pick<PageDriver, 'evaluate'>,
  { fn, sel }: PageAgent<Operations>,
  options: { signal?: AbortSignal; timeoutMs?: number },
): PageCall<Operations> {
  return (op, ...[fields]) => driver.evaluate(fn, { op, sel, ...(fields as object) }, options);
}
