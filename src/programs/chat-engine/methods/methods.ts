// The shape of the engine's methods. One whose result is empty answers nothing.
import type { EngineMethod, EngineParams, EngineResult } from '../../../shared/chat/engine-protocol';

type Answer<Method extends EngineMethod> = keyof EngineResult<Method> extends never ? void : EngineResult<Method>;

export type Methods = {
  [Method in Exclude<EngineMethod, 'init' | 'shutdown'>]: (
    params: EngineParams<Method>,
  ) => Answer<Method> | Promise<Answer<Method>>;
};
