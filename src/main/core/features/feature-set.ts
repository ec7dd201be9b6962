// Makes the features of the list, each when it is first asked for, so nobody keeps an order of making.
import type { UiPartsOf } from '../../base/ui-parts/ui-parts';
import type { FeatureDeps, FeatureLife } from './feature';
import { type FEATURES, type FeatureName, type Features, VIEW_HOOK_ORDER } from './feature-list';

export type FeatureList = { readonly [Name in FeatureName]: (deps: FeatureDeps) => Wired<Name> };
type Wired<Name extends FeatureName> = ReturnType<(typeof FEATURES)[Name]>;
/** The groups of requests for which some feature answers. */
type Answered = { [Name in FeatureName]: Wired<Name> extends { ui: infer Parts } ? keyof Parts : never }[FeatureName];
export type FeatureUiParts = UiPartsOf<Answered>;

export function createFeatureSet(list: FeatureList, ground: Omit<FeatureDeps, 'features'>) {
  const names = Object.keys(list) as FeatureName[];
  const made = new Map<FeatureName, Wired<FeatureName>>();
  const inTheMaking: FeatureName[] = [];
  const features = {} as Features;
  for (const name of names) Object.defineProperty(features, name, { get: () => make(name).service, enumerable: true });

  function make(name: FeatureName): Wired<FeatureName> {
    const known = made.get(name);
    if (known) return known;
    if (inTheMaking.includes(name)) {
      throw new Error(`fitur saling memerlukan saat dibuat: ${[...inTheMaking, name].join(' > ')}`);
    }
    inTheMaking.push(name);
    const feature = list[name]({ ...ground, features });
    inTheMaking.pop();
    made.set(name, feature);
    return feature;
  }

  /** In the order of the list. Makes those that nobody has asked for yet. */
  const lives = (): Readonly<Record<string, FeatureLife>> =>
    Object.fromEntries(names.map((name) => [name, make(name)]));

  return Object.freeze({
    features: Object.freeze(features),
    lives,
    viewHooks: () => [...new Set([...VIEW_HOOK_ORDER, ...names])].flatMap((name) => make(name).viewHook ?? []),
    uiParts: (): FeatureUiParts => Object.assign({}, ...names.map((name) => make(name).ui)),
  });
}
