import { useState } from 'react'

/** Returns the same object for as long as the key stays, so that an effect can follow a list that is built anew in every render. */
export function useStableValue<Value>(value: Value, key: string): Value {
  const [kept, setKept] = useState({ key, value })
  if (kept.key === key) return kept.value
  setKept({ key, value })
  return value
}
