import { useState } from 'react'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'

const choices = new Map<string, unknown>()
onStartFresh(() => choices.clear())

/**
 * Works like `useState` for something that a user has chosen on a list. Who looks at another panel and comes back finds it
 * again, as long as the page lives.
 */
export function useKeptChoice<Value>(name: string, initial: Value): [Value, (value: Value) => void] {
  const user = useAuthStore((auth) => auth.user?.id ?? 'visitor')
  const key = `${user} ${name}`
  const [, setChosen] = useState<Value>()
  const choose = (value: Value) => {
    choices.set(key, value)
    setChosen(value)
  }
  return [choices.has(key) ? (choices.get(key) as Value) : initial, choose]
}
