import { useCallback, useState } from 'react'

export function readSetting(name: string): string | null {
  return new URLSearchParams(location.search).get(name)
}

/** Null takes the setting out of the query. */
export function writeSetting(name: string, value: string | null): void {
  const address = new URL(location.href)
  if (value === null) address.searchParams.delete(name)
  else address.searchParams.set(name, value)
  history.replaceState(null, '', address)
}

/** State that lives in the query string, so that an address brings back what the page showed. */
export function useSetting(name: string, initial: string): [string, (value: string) => void] {
  const [value, setValue] = useState(() => readSetting(name) ?? initial)
  const change = useCallback(
    (next: string) => {
      writeSetting(name, next === initial ? null : next)
      setValue(next)
    },
    [name, initial],
  )
  return [value, change]
}

export interface ChoiceState<Value extends string> {
  options: readonly Value[]
  value: Value
  choose: (value: string) => void
}

/** A setting that is one of `options`, whatever the query says. */
export function useChoice<Value extends string>(
  name: string,
  options: readonly Value[],
  initial: Value = options[0]!,
): ChoiceState<Value> {
  const [asked, choose] = useSetting(name, initial)
  return { options, value: options.find((option) => option === asked) ?? initial, choose }
}
