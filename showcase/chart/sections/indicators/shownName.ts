import { getIndicatorMeta } from '#packages/core/indicators/indicatorMeta.ts'

/** Most types are the sign that traders know. One such as NINE_TURN is only a key. */
export function shownName(type: string): string {
  return (type.includes('_') && getIndicatorMeta(type)?.name) || type
}
