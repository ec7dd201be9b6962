// Every store of the page is made here: a hook that takes a selector inside components; getState, setState and
// subscribe outside them. A change that answers the state itself tells nobody.
import { create, type StoreApi, type UseBoundStore } from 'zustand';

export type UiStore<State> = UseBoundStore<StoreApi<State>>;

export const createUiStore = <State extends object>(initial: State): UiStore<State> => create(() => initial);
