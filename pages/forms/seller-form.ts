import { createStore } from 'zustand/vanilla';

/** A page's own state as it may change it: none of the seller's fields is in it. */
type OwnChanges<Fields, Own> = Partial<Own> & { readonly [Field in keyof Fields]?: never };

/**
 * The state of a page together with the fields that are the seller's. The page can't set those with the rest of its state:
 * an answer that comes late would take what he has typed or chosen since.
 */
export function createSellerForm<Fields extends object, Own extends object>(fields: Fields, own: Own) {
  type State = Fields & Own;
  const store = createStore<State>(() => ({ ...fields, ...own }));
  const { getState, getInitialState, subscribe } = store;
  const set = (changes: object | ((state: State) => object)) => store.setState(changes as Partial<State>);

  return {
    view: {
      getState,
      getInitialState,
      subscribe,
      setState: (changes: OwnChanges<Fields, Own> | ((state: State) => OwnChanges<Fields, Own>)): void => set(changes),
    },

    /** What the seller types, chooses or presses for. */
    change: (changes: Partial<Fields> | ((state: State) => Partial<Fields>)): void => set(changes),

    /** Called when a question leaves. Gives what takes its answer, and fills only what he hasn't changed since. */
    asked(): (answer: Partial<Fields>) => void {
      const before = getState();
      return (answer) =>
        set((state) =>
          Object.fromEntries(
            Object.entries(answer).filter(([field]) => state[field as keyof State] === before[field as keyof State]),
          ),
        );
    },
  };
}
