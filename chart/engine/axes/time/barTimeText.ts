import type { PassContext } from '#chart/engine/context/PassContext.ts'
import { barTimeReaderOf } from './BarTimeReader.ts'
import { blindTimeLabel } from './trainingBlind.ts'

/** Names a bar as the chart does: in the market's zone, and without its date in a blind drill. */
export function barTimeText(context: PassContext, time: number): string {
  const reader = barTimeReaderOf(context)
  const { yyyy, mm, dd, hh, mi } = reader.parts(time)
  return blindTimeLabel(context, time) ?? `${yyyy}-${mm}-${dd}${reader.isDated ? '' : ` ${hh}:${mi}`}`
}
