import { LOOKS } from './things/AskedThing.ts'
import { segmentsOf } from './segments.ts'

/** "Red", "in blue", 红色: the color as `#rrggbb`. Undefined for a text that says anything else. */
export function colorCalled(text: string): string | undefined {
  const words = segmentsOf(text.trim()).flatMap((segment) => segment.words)
  const colors = words.flatMap(({ role, value }) => (role === 'look' ? (LOOKS[value]?.color ?? '') : []))
  const isAlone = words.every(({ role, value }) => role === 'look' || role === 'space' || value === 'color')
  return isAlone ? colors.find(Boolean) : undefined
}
