/**
 * Stores and singletons live as long as their module, and the tests of a file share their modules. So each of them says
 * here, beside its declaration, how it returns to the state it was loaded in. The tests' set-up calls `startFresh` before
 * every test, which is why no test depends on those that ran before it in its file. The product itself never calls it.
 */
const resets: (() => void)[] = []

export function onStartFresh(reset: () => void): void {
  resets.push(reset)
}

/** For a store whose first state is all that it needs. */
export function storeStartsFresh<State>(store: {
  getInitialState(): State
  setState(state: State, replace: true): void
}): void {
  onStartFresh(() => store.setState(store.getInitialState(), true))
}

/** Resets the modules loaded last first, so that each can still use the modules that it imports. */
export function startFresh(): void {
  for (const reset of resets.toReversed()) reset()
}
