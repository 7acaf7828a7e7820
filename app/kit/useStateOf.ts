import { useState } from 'react'

/** State that returns to its initial value whenever its subject changes. */
export function useStateOf<Value>(subject: unknown, initial: Value): [Value, (value: Value) => void] {
  const [state, setState] = useState({ subject, value: initial })
  if (state.subject !== subject) setState({ subject, value: initial })
  return [state.subject === subject ? state.value : initial, (value) => setState({ subject, value })]
}
