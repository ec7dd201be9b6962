// Which messages have come by event, and in which order: a page that was asked for earlier holds older copies of them.
import { perGeneration } from './generation';

const MAX_STAMPS = 5_000;

const live = perGeneration(() => ({ count: 0, stamps: new Map<string, number>() }));

type Place = { readonly conversation_id: string; readonly client_msg_id: string };
// The sender chooses the id, so the same one may turn up in another conversation.
const keyOf = ({ conversation_id, client_msg_id }: Place) => `${conversation_id} ${client_msg_id}`;

export const liveCount = () => live().count;
export const cameAfter = (place: Place, count: number) => (live().stamps.get(keyOf(place)) ?? 0) > count;

export function stampLive(place: Place) {
  const state = live();
  state.count++;
  state.stamps.delete(keyOf(place)); // it becomes the newest
  state.stamps.set(keyOf(place), state.count);
  if (state.stamps.size > MAX_STAMPS) state.stamps.delete(state.stamps.keys().next().value!);
}
