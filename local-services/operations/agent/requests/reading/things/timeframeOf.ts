import { TF_MINUTES } from '#packages/core/markets/timeframes/timeframeAdapter.ts'
import { BAR_INTERVALS } from '#packages/core/wire/bars.ts'
import type { Word } from '#local-services/operations/agent/requests/reading/words/Word.ts'

const MINUTES_OF: Record<string, number> = { '#m': 1, '#H': 60, '#D': 1440, '#W': 10_080 }
/** "90 minutes" become a timeframe of the user's own, in the form that the charts know. */
export function timeframeOf({ value, number = 1 }: Pick<Word, 'value' | 'number'>): string {
  const minutes = MINUTES_OF[value]
  if (minutes === undefined) return value
  return (
    BAR_INTERVALS.find((interval) => TF_MINUTES.get(interval) === minutes * number) ??
    `custom_${number}${value.slice(1)}`
  )
}
