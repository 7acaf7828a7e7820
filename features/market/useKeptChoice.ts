import { useAuthStore } from '#services/auth/AuthStore.ts'
import { usePanelChoice } from './usePanelChoice.ts'

/**
 * What a user has chosen on a list. Who looks at another one and comes back finds it again, as long as the page lives.
 */
export function useKeptChoice<Value>(name: string, initial: Value): [Value, (value: Value) => void] {
  const user = useAuthStore((auth) => auth.user?.id ?? 'visitor')
  return usePanelChoice(`${user} ${name}`, initial)
}
