import { t } from '#app/i18n/i18n.ts'
import { formatCount } from '#packages/core/numbers/decimals.ts'
import { Decimal } from '#packages/core/math/Decimal.ts'
import type { NumericParamRow, ParamRow, ParamValues } from '#scripts/optimizer/inputs/paramRows.ts'

export const MAX_SWEPT_INPUTS = 5
export const MAX_COMBINATIONS = 2000
/** A tiny step makes a count of hundreds of digits. */
const MAX_NAMED_COUNT = 1e9

export interface NumericRange {
  min: number
  max: number
  step: number
}

type RangeProblem = 'stepNotPositive' | 'minAboveMax' | 'notWhole' | 'belowMinval' | 'aboveMaxval'

/** What the selected inputs amount to, before anything is run. */
type SweepPlan =
  | { ok: true; count: number }
  | { ok: false; reason: 'tooManyCombinations'; count: number }
  | { ok: false; reason: 'nothingSelected' | 'tooManyInputs' | 'badRange' }

export function findRangeProblem({
  min,
  max,
  step,
  isWhole,
  minval,
  maxval,
}: NumericParamRow): RangeProblem | undefined {
  if (!(step > 0)) return 'stepNotPositive'
  if (!(min <= max)) return 'minAboveMax'
  // A run would take 2.5 as it is, but round it down once it is the default: the script would not match its row.
  if (isWhole && !(Number.isInteger(min) && Number.isInteger(step))) return 'notWhole'
  if (min < minval) return 'belowMinval'
  if (max > maxval) return 'aboveMaxval'
  return undefined
}

export function planSweep(rows: readonly ParamRow[]): SweepPlan {
  if (rows.length === 0) return { ok: false, reason: 'nothingSelected' }
  if (rows.length > MAX_SWEPT_INPUTS) return { ok: false, reason: 'tooManyInputs' }
  if (rows.some((row) => !row.options && findRangeProblem(row))) return { ok: false, reason: 'badRange' }
  const count = rows.reduce((product, row) => product * (row.options ? row.options.length : countValues(row)), 1)
  return count <= MAX_COMBINATIONS ? { ok: true, count } : { ok: false, reason: 'tooManyCombinations', count }
}

/** The number of combinations, or what to change. */
export function describeSweepPlan(plan: SweepPlan): string {
  if (plan.ok)
    return t('scriptStudio.panels.optimizer.combinations', { count: plan.count, total: formatCount(plan.count) })
  switch (plan.reason) {
    case 'nothingSelected':
      return t('scriptStudio.panels.optimizer.nothingSelected')
    case 'tooManyInputs':
      return t('scriptStudio.panels.optimizer.tooManyInputs', { max: MAX_SWEPT_INPUTS })
    case 'badRange':
      return t('scriptStudio.panels.optimizer.badRange')
    case 'tooManyCombinations':
      return t('scriptStudio.panels.optimizer.tooManyCombinations', {
        total: plan.count > MAX_NAMED_COUNT ? `>${formatCount(MAX_NAMED_COUNT)}` : formatCount(plan.count),
        max: formatCount(MAX_COMBINATIONS),
      })
  }
}

/** For rows that `planSweep` has passed. */
export function buildCombinations(rows: readonly ParamRow[]): ParamValues[] {
  return combine(rows.map((row) => [row.title, row.options ? row.options.map(({ value }) => value) : listValues(row)]))
}

/** In decimals: with floats, the range from 0.1 to 0.3 by 0.1 would end at 0.2. */
export function countValues({ min, max, step }: NumericRange): number {
  return Decimal.sub(max, min).div(step).floor().toNumber() + 1
}

export function listValues(range: NumericRange): number[] {
  return Array.from({ length: countValues(range) }, (_, k) => Decimal.mul(range.step, k).add(range.min).toNumber())
}

/** Every combination of one value for each title. The last title varies fastest. */
export function combine(axes: readonly [title: string, values: number[]][]): ParamValues[] {
  return axes.reduce<ParamValues[]>(
    (combinations, [title, values]) =>
      combinations.flatMap((combination) => values.map((value) => ({ ...combination, [title]: value }))),
    [{}],
  )
}
