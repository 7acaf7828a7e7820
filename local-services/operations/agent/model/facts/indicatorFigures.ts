// Numbers that belong to an indicator itself: its settings, and the levels by which traders read it.
import { indicatorsIn } from '#local-services/operations/agent/answerer/question/names/indicatorsInQuestion.ts'
import type { AgentIndicators } from '#packages/core/agent/workspaceState.ts'
import type { IndicatorParams } from '#packages/core/indicators/IndicatorConfig.ts'
import { getIndicatorMeta } from '#packages/core/indicators/indicatorMeta.ts'
import type { Figure } from './figures.ts'

const LEVELS: Record<string, readonly number[]> = {
  RSI: [20, 30, 40, 50, 60, 70, 80],
  KDJ: [20, 50, 80, 100],
  STOCH: [20, 50, 80],
  STOCHRSI: [20, 50, 80],
  MFI: [20, 50, 80],
  WILLR: [20, 50, 80],
  CCI: [100, 200],
  ADX: [20, 25, 40, 50],
  DMI: [20, 25, 40, 50],
}
const AVERAGES = ['MA', 'EMA', 'SMA']
const AVERAGE = /(?<![a-z])[es]?mas?(?![a-z])|moving average|averages?\b|均[线線]|移動平均|이동평균|이평/i
const RETRACEMENT = /fib|retrace|黄金分割|黃金分割|斐波|費波|回撤|回檔|リトレースメント|押し目|戻り|되돌림|피보/i
const RETRACEMENT_PERCENTS = [23.6, 38.2, 50, 61.8, 78.6, 88.6, 127.2, 161.8, 261.8]

/**
 * Returns whether a figure of the sentence is no reading, but a usual or chosen number of what the sentence names. The
 * sentence is searched once, since a model may list thousands of figures in it.
 */
export function indicatorFiguresIn(
  sentence: string,
  indicators: AgentIndicators | undefined,
): (figure: Pick<Figure, 'value' | 'isPercent'>) => boolean {
  const isRetracement = RETRACEMENT.test(sentence)
  const named = [...indicatorsIn(sentence).map(({ id }) => id), ...(AVERAGE.test(sentence) ? AVERAGES : [])]
  const numbers = new Set(
    named.flatMap((type) => {
      const shown = indicators?.active.filter(({ id }) => id === type) ?? []
      const settings = [getIndicatorMeta(type)?.defaultParams ?? {}, ...shown.map(({ params }) => params)]
      return [...(LEVELS[type] ?? []), ...settings.flatMap(numbersIn)]
    }),
  )
  return ({ value, isPercent }) =>
    (isRetracement && RETRACEMENT_PERCENTS.includes(value < 3 ? value * 100 : value)) ||
    (!isPercent && numbers.has(value))
}

function numbersIn(params: Readonly<IndicatorParams>): unknown[] {
  return Object.values(params).flat()
}
