import { getIndicatorMeta } from '#packages/core/indicators/indicatorMeta.ts'

/**
 * Returns the name to show. Most types are abbreviations that traders know, but one such as NINE_TURN is only a key.
 */
export function shownName(type: string): string {
  return (type.includes('_') && getIndicatorMeta(type)?.name) || type
}
