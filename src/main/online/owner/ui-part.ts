// What the main window's page asks and hears of the owner gate.
import type { UiPartsOf } from '../../base/ui-parts/ui-parts';
import type { OwnerGate } from './contract';

export function ownerUiPart(owner: OwnerGate): UiPartsOf<'owner'> {
  const status = () => ({ state: owner.state(), hint: owner.hint() });
  return {
    owner: {
      requests: {
        'owner:status': status,
        'owner:mayAdopt': owner.mayAdopt,
        async 'owner:resolve'(choice) {
          await owner.resolve(choice);
          return status();
        },
      },
      events: { 'owner:changed': (push) => owner.onChange(() => push(status())) },
    },
  };
}
