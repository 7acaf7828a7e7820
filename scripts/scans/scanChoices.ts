// What the user chooses before either scan: the timeframe and range, and the strategies.
import { t } from '#app/i18n/i18n.ts'
import { notify } from '#app/kit/toast/notify.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import type { BacktestRange } from '#pine/backtest/BacktestConfig.ts'
import {
  backtestRangeOptionsForTimeframe,
  getDefaultCustomDates,
  isValidCustomRange,
} from '#pine/backtest/backtestRanges.ts'
import { resolveMarketBacktestRule } from '#scripts/backtest/marketRules.ts'
import type { StrategyCatalogItem } from '#scripts/library/catalog/catalogItems.ts'

const SCAN_TIMEFRAMES = ['5m', '15m', '30m', '1h', '4h', '1d', '1w']
const DAILY = '1d'

/** The catalogue marks a favourite template like any other favourite. */
export type ScanStrategy = Pick<StrategyCatalogItem, 'id' | 'title' | 'kind' | 'code' | 'favorite'>

export interface ScanWindow {
  timeFrame: string
  range: BacktestRange
  /** "YYYY-MM-DD" in the instrument's zone. They count only for the range "custom". */
  customStartDate: string
  customEndDate: string
}

export interface ScanChoices extends ScanWindow {
  strategyFilter: 'all' | 'favorites' | 'custom'
  /** The ids that were picked by hand, for "custom". */
  selectedStrategies: ReadonlySet<string>
}

export interface ScanBoundOption extends Pick<ScanWindow, 'timeFrame' | 'range'> {
  key: string
}

export const DEFAULT_SCAN_CHOICES: ScanChoices = {
  timeFrame: DAILY,
  range: backtestRangeOptionsForTimeframe(DAILY).default,
  customStartDate: '',
  customEndDate: '',
  strategyFilter: 'all',
  selectedStrategies: new Set(),
}

/** Each timeframe that all the stocks have, with its default range. Daily bars also offer dates of one's own. */
export function scanBoundOptions(prefix: 'rank' | 'cross', stocks: readonly StockInfo[]): ScanBoundOption[] {
  const timeFrames = offeredTimeframes(stocks)
  const bounds = timeFrames.map((timeFrame) => ({ timeFrame, range: defaultRangeOf(timeFrame) }))
  if (timeFrames.includes(DAILY)) bounds.push({ timeFrame: DAILY, range: 'custom' })
  return bounds.map((bound) => ({ ...bound, key: `${prefix}-${bound.timeFrame}-${bound.range}` }))
}

/** Returns the choices as they hold for these stocks: a timeframe or a range that is not on offer gives way. */
export function settleScanChoices(choices: ScanChoices, stocks: readonly StockInfo[]): ScanChoices {
  const offered = offeredTimeframes(stocks)
  if (!offered.includes(choices.timeFrame)) {
    const timeFrame = offered[0] ?? DAILY
    return { ...choices, timeFrame, range: defaultRangeOf(timeFrame) }
  }
  return { ...choices, range: offeredRange(choices.timeFrame, choices.range) }
}

export function offeredRange(timeFrame: string, range: unknown): BacktestRange {
  const options = backtestRangeOptionsForTimeframe(timeFrame)
  return options.available.find((offered) => offered === range) ?? options.default
}

/** The default dates come only now, since a date field is also empty while somebody is typing into it. */
export function withBound(choices: ScanChoices, { timeFrame, range }: ScanBoundOption): ScanChoices {
  const lacksDates = range === 'custom' && !(choices.customStartDate && choices.customEndDate)
  const { start, end } = getDefaultCustomDates()
  return { ...choices, timeFrame, range, ...(lacksDates && { customStartDate: start, customEndDate: end }) }
}

export function hasInvalidDates({ range, customStartDate, customEndDate }: ScanWindow): boolean {
  return range === 'custom' && !isValidCustomRange(customStartDate, customEndDate)
}

export function scanWindowOf({ timeFrame, range, customStartDate, customEndDate }: ScanWindow): ScanWindow {
  return { timeFrame, range, customStartDate, customEndDate }
}

export function selectScanStrategies(
  scripts: readonly ScanStrategy[],
  { strategyFilter, selectedStrategies }: Pick<ScanChoices, 'strategyFilter' | 'selectedStrategies'>,
): ScanStrategy[] {
  const strategies = scripts.filter(({ kind }) => kind === 'strategy')
  if (strategyFilter === 'favorites') return strategies.filter(({ favorite }) => favorite)
  return strategyFilter === 'custom' ? strategies.filter(({ id }) => selectedStrategies.has(id)) : strategies
}

/** Every template's title begins with the language's name, which a long list has no room for. */
export function shortTitleOf(title: string): string {
  return title.replace(/^[[【]Pine[\]】]\s*(?=\S)/, '')
}

export function warnOfNoStrategies({ strategyFilter }: ScanChoices): void {
  notify.warning(
    t(
      strategyFilter === 'favorites'
        ? 'scriptStudio.hooks.noFavoriteTemplates'
        : 'scriptStudio.hooks.noStrategySelected',
    ),
  )
}

function offeredTimeframes(stocks: readonly StockInfo[]): string[] {
  const rules = stocks.map(resolveMarketBacktestRule)
  return SCAN_TIMEFRAMES.filter((id) => rules.every(({ supportedTimeframes }) => supportedTimeframes.includes(id)))
}

function defaultRangeOf(timeFrame: string): BacktestRange {
  return backtestRangeOptionsForTimeframe(timeFrame).default
}
