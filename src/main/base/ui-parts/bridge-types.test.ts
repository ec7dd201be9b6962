// The type check runs these: a marked line that compiles fails it.
import { expectTypeOf, test } from 'vitest';
import type { UiBridge } from '../../../shared/bridge/ui-bridge';
import type { ServiceInstance } from '../../../shared/services/service';
import type { Push } from './event-pusher';
import type { EventSources } from './event-sources';
import type { InvokeMap } from './request-handlers';

function usePage(bridge: UiBridge) {
  expectTypeOf(bridge.invoke('services:list')).resolves.toEqualTypeOf<readonly ServiceInstance[]>();
  void bridge.invoke('services:activate', null);
  // @ts-expect-error: an id is a text
  void bridge.invoke('services:remove', 7, { clearData: true });
  // @ts-expect-error: the options are required
  void bridge.invoke('services:remove', 'whatsapp-0a1b2c');
  // @ts-expect-error: half a rectangle
  bridge.send('view:bounds', { x: 0, y: 0 });
  // @ts-expect-error: no service may be active
  bridge.on('services:activeChanged', (id: string) => id);
}

function useCore(push: Push): [Partial<InvokeMap>, EventSources] {
  // @ts-expect-error: a toast is a record
  push('toast', 'Halo');
  return [
    // @ts-expect-error: the answer is a list of services
    { 'services:list': () => 42 },
    // @ts-expect-error: the payload is a yes or no
    { 'window:maximizedChanged': (tell) => () => tell('yes') },
  ];
}

test('both sides of the bridge are held to its table', () => {
  expectTypeOf(usePage).toBeFunction();
  expectTypeOf(useCore).toBeFunction();
});
