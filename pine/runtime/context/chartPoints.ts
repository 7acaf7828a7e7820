// `chart.point.*`. A point has both a bar index and a time; the one that the script leaves out comes from the bars.
import type { BarColumns, Column } from '#packages/core/bars/BarColumns.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { lastIndexWhere } from '#packages/core/math/lastIndexWhere.ts'
import type { PineRun } from '#pine/interpreter/run/PineRun.ts'
import { builtin, pure, type PineBuiltinTable } from '#pine/runtime/PineBuiltin.ts'
import { pineOptNum } from '#pine/runtime/values/conversions.ts'
import { isChartPoint, type ChartPoint, type PineArgument } from '#pine/runtime/values/PineValue.ts'

/** A number of at least this size is taken for a time. */
const EPOCH_MILLIS_THRESHOLD = 1e11
const OLDER_ORDER_WARNING =
  'chart.point.new 的参数顺序为 (time, index, price)。检测到旧顺序 (price, index, time) 的调用，已按旧顺序读取；建议改用命名参数。'

export function registerChartPoints(): PineBuiltinTable {
  return {
    'chart.point.now': builtin(
      ['price'],
      ({ run }) =>
        (price) =>
          makeChartPoint(run, { price: price ?? run.bar.close }),
    ),
    'chart.point.from_index': builtin(
      ['index', 'price'],
      ({ run }) =>
        (index, price) =>
          makeChartPoint(run, { index, price }),
    ),
    'chart.point.from_time': builtin(
      ['time', 'price'],
      ({ run }) =>
        (time, price) =>
          makeChartPoint(run, { time, price }),
    ),
    'chart.point.new': builtin(
      ['', '', '', '*', 'time', 'index', 'price'],
      ({ run }) =>
        (first, second, third, time, index, price) => {
          const isOlder = price === undefined && isLegacyPointOrder(first, third)
          if (isOlder) run.events.warnOnce(OLDER_ORDER_WARNING)
          const [givenTime, givenPrice] = isOlder ? [third, first] : [first, third]
          return makeChartPoint(run, {
            time: time ?? givenTime,
            index: index ?? second,
            price: price === undefined ? givenPrice : price,
          })
        },
    ),
    'chart.point.copy': pure(['id'], (point) =>
      isChartPoint(point) ? { ...point } : { __type: 'chart.point', index: 0, time: 0, price: 0 },
    ),
  }
}

function isLegacyPointOrder(first: PineArgument, third: PineArgument): boolean {
  const isTime = (value: PineArgument) => isFiniteNumber(value) && Math.abs(value) >= EPOCH_MILLIS_THRESHOLD
  return !isTime(first) && (isTime(third) || isFiniteNumber(first))
}

/** A price of na is kept as NaN, so that a drawing through the point is left out instead of dropping to 0. */
function makeChartPoint(
  { candles, barIndex, bar }: PineRun,
  given: Partial<Record<'time' | 'index' | 'price', PineArgument>>,
): ChartPoint {
  const [givenTime, givenIndex] = [pineOptNum(given.time), pineOptNum(given.index)]
  const index = Math.floor(givenIndex ?? (givenTime === undefined ? barIndex : barIndexAtTime(candles.time, givenTime)))
  const time = givenTime ?? (givenIndex === undefined ? bar.time : barTimeAtIndex(candles, index))
  return { __type: 'chart.point', index, time, price: given.price === undefined ? 0 : (pineOptNum(given.price) ?? NaN) }
}

/** Outside the bars, they are thought to go on at their mean distance. */
export function barIndexAtTime(times: Column, time: number): number {
  const { length } = times
  const spacing = spacingOf(times)
  if (time < times[0]!) return spacing > 0 ? Math.floor((time - times[0]!) / spacing) : 0
  if (time > times.at(-1)!) return length - 1 + (spacing > 0 ? Math.round((time - times.at(-1)!) / spacing) : 0)
  return lastIndexWhere(length, (index) => times[index]! <= time)
}

function barTimeAtIndex(bars: BarColumns, index: number): number {
  const nearest = index < 0 ? 0 : Math.min(index, bars.length - 1)
  return bars.time[nearest]! + (index - nearest) * spacingOf(bars.time)
}

function spacingOf(times: Column): number {
  return times.length > 1 ? (times.at(-1)! - times[0]!) / (times.length - 1) : 0
}
