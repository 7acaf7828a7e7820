// For records of large values that must not keep them in memory. A primitive stays as it is.

export function holdWeakly(value: unknown): unknown {
  return typeof value === 'object' && value !== null ? new WeakRef(value) : value
}

/** Returns what `holdWeakly` was given, or undefined for an object that nobody else has kept. */
export function readHeld(held: unknown): unknown {
  return held instanceof WeakRef ? held.deref() : held
}
