// `chart.point.*`. A point has both a bar index and a time; the one that the script leaves out comes from the bars.
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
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
  { positions, barIndex, bar }: PineRun,
  given: Partial<Record<'time' | 'index' | 'price', PineArgument>>,
): ChartPoint {
  const [givenTime, givenIndex] = [pineOptNum(given.time), pineOptNum(given.index)]
  const index = Math.floor(givenIndex ?? (givenTime === undefined ? barIndex : positions.indexAt(givenTime)))
  const time = givenTime ?? (givenIndex === undefined ? bar.time : positions.timeAt(index))
  return { __type: 'chart.point', index, time, price: given.price === undefined ? 0 : (pineOptNum(given.price) ?? NaN) }
}
