import type { PassContext } from '#chart/engine/context/PassContext.ts'
import { barTimeReaderOf, type TimedChart } from './BarTimeReader.ts'
import { blindTimeLabel } from './trainingBlind.ts'

/** Returns a bar's time as the chart shows it: in the market's time zone, and without its date in blind training. */
export function barTimeText(context: TimedChart & Pick<PassContext, 'trainingBlind'>, time: number): string {
  const reader = barTimeReaderOf(context)
  const { yyyy, mm, dd, hh, mi } = reader.parts(time)
  return blindTimeLabel(context, time) ?? `${yyyy}-${mm}-${dd}${reader.isDated ? '' : ` ${hh}:${mi}`}`
}
