import { keyFromKeyboardEvent } from '#state/shortcuts/bindings.ts'

const CODE_SIGNS = './-:'

/**
 * Returns what a key adds to the search for an instrument, in lower case. A digit may need Shift, as on French keyboards.
 * Capital letters and signs belong to a code only once it has begun: before that they are shortcuts.
 */
export function searchCharacterOf(event: Parameters<typeof keyFromKeyboardEvent>[0], isSearching: boolean) {
  const key = keyFromKeyboardEvent(event)?.key ?? ''
  const belongs =
    /^\d$/.test(key) ||
    (/^[A-Z]$/.test(key) && (isSearching || !event.shiftKey)) ||
    (key.length === 1 && CODE_SIGNS.includes(key) && isSearching)
  return belongs ? key.toLowerCase() : undefined
}
