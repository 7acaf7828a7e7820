import { deepClone } from '#packages/core/records/deepClone.ts'
import { isWithinLength } from '#packages/core/records/guards.ts'
import { jsonBytes } from '#packages/core/records/jsonBytes.ts'
import { fieldsOf, isJsonObject, listOf, type Fields } from '#packages/core/records/readFields.ts'
import type { EntryData } from '#packages/core/agent/TurnRequest.ts'

/** Of the data's JSON text in UTF-8, without a script's source. The rest of 12 KiB is for the entry around it. */
export const ENTRY_DATA_BUDGET_BYTES = 12 * 1024 - 256
const MAX_SOURCE = { characters: 20_000, bytes: 48 * 1024 }

const TRADE_ROW_STEPS = [20, 8]
const MOST_TRADE_ROWS = 60
const KEPT_UNDER_PRESSURE = { zeroTradeDetails: 2, topResults: 3, walkForwardWindows: 4 }

/** The kinds that hold a script, and whether they mean nothing without its source. */
const SCRIPT_KINDS: Partial<Record<EntryData['kind'], { needsSource: boolean }>> = {
  backtest: { needsSource: false },
  optimization: { needsSource: false },
  script: { needsSource: true },
}

/**
 * Returns a copy of what another screen tells of its object, cut until it fits into a question: the parts that say least
 * go first, and the copy says so. Returns undefined when the data can't be made to fit.
 */
export function fitEntryData(data: EntryData): EntryData | undefined {
  try {
    const fitted = cutToFit(deepClone(data))
    return fitted && jsonBytes(fitted) < jsonBytes(data) ? { ...fitted, truncated: true } : fitted
  } catch {
    // Data that is nested too deeply can't be copied, nor written as JSON.
    return undefined
  }
}

function cutToFit(copy: EntryData): EntryData | undefined {
  const scriptKind = SCRIPT_KINDS[copy.kind]
  if (scriptKind) {
    const script = fieldsOf(copy['script'])
    const fits = typeof script['source'] === 'string' && script['source'] !== '' && scriptSourceFits(script['source'])
    if (!fits && scriptKind.needsSource) return undefined
    if (!fits) delete script['source']
  }
  if (copy.kind === 'backtest') cutBacktest(copy)
  if (copy.kind === 'optimization') cutOptimization(copy)
  return fitsBudget(copy) ? copy : undefined
}

export function scriptSourceFits(source: string): boolean {
  return isWithinLength(source, MAX_SOURCE.characters) && jsonBytes(source) <= MAX_SOURCE.bytes
}

function cutBacktest(data: EntryData): void {
  const trades = fieldsOf(data['trades'])
  if (Array.isArray(trades['rows'])) {
    trades['rows'] = windowOf(trades, MOST_TRADE_ROWS)
    for (const count of TRADE_ROW_STEPS) if (!fitsBudget(data)) trades['rows'] = windowOf(trades, count)
    if (!fitsBudget(data)) delete trades['rows']
  }
  if (!fitsBudget(data)) keepFirst(fieldsOf(data['zeroTrade']), 'details', KEPT_UNDER_PRESSURE.zeroTradeDetails)
  if (!fitsBudget(data)) delete data['warnings']
}

function cutOptimization(data: EntryData): void {
  if (!fitsBudget(data)) keepFirst(data, 'top', KEPT_UNDER_PRESSURE.topResults)
  if (!fitsBudget(data)) delete data['top']
  if (!fitsBudget(data)) keepFirst(fieldsOf(data['walkForward']), 'windows', KEPT_UNDER_PRESSURE.walkForwardWindows)
}

/** The last rows, or those around the trade that the question is about. */
function windowOf(trades: Fields, count: number): unknown[] {
  const rows = listOf(trades['rows'])
  const { focusN } = trades
  const focus = focusN === undefined ? -1 : rows.findIndex((row) => fieldsOf(row)['n'] === focusN)
  const lastStart = Math.max(rows.length - count, 0)
  const start = focus < 0 ? lastStart : Math.min(Math.max(focus - Math.floor(count / 2), 0), lastStart)
  return rows.slice(start, start + count)
}

function keepFirst(owner: Fields, field: string, count: number): void {
  const list = owner[field]
  if (Array.isArray(list)) owner[field] = list.slice(0, count)
}

function fitsBudget(data: EntryData): boolean {
  const { script } = data
  const counted = isJsonObject(script) ? { ...data, script: { ...script, source: undefined } } : data
  return jsonBytes(counted) <= ENTRY_DATA_BUDGET_BYTES
}
