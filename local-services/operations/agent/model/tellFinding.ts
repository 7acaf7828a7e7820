import type { Finding, Reading } from '#local-services/operations/agent/tools/AgentTool.ts'
import type { ChosenSeries } from '#local-services/operations/agent/tools/chosenSeries.ts'
import { nameIn } from '#local-services/operations/agent/wording/figures.ts'
import type { BarRange } from '#packages/core/agent/AgentChartContext.ts'
import { isPlainRecord } from '#packages/core/records/isRecord.ts'
import { barTimeForModel, timeForModel, type NamedBars } from './modelTimes.ts'
import { recordText } from './recordText.ts'

/** These fields hold when a bar opened. Others that end with "Ms" hold a moment, such as the end of the latest bar. */
const BAR_TIMES = new Set(['fromMs', 'toMs', 'barMs', 'firstBarMs', 'lastBarMs', 'entryTimeMs', 'exitTimeMs'])

/** Fields such as "fromMs" hold a moment when they are larger, else a span of time. */
const MIN_MOMENT_MS = 1e11
/** More than any price has. The rest comes from calculating. */
const DIGITS = 8

/**
 * What a language model reads of a finding. One that gives evidence is told as a text with the names, dates and tables that
 * the answer shows. Others stay as they are, because the next call may need their ids.
 */
export function tellFinding(finding: Finding<unknown>, digest: unknown, reading: Reading): unknown {
  const { evidence = [], blocks = [], clarifications = [] } = finding
  if (clarifications.length > 0) return { found: digest, missed: clarifications }
  if (evidence.length === 0) return digest
  // Without a digest of its own, a tool tells its evidence.
  const read = digest === evidence ? evidence.map(withNamedRange) : digest
  // The tools that read one series tell it so.
  const { series } = finding.data as { series?: ChosenSeries }
  const about = series ? tellSeries(series, [], reading) : subjectOf(read, reading)
  const facts = recordText(tellValue(read, series ?? {}, reading), new Set(blocks.flatMap(({ title }) => title ?? [])))
  const tables = blocks.map(({ title, fallbackText }) => `${title}\n${fallbackText}`)
  return [about, facts, ...tables].filter(Boolean).join('\n\n')
}

/** The range of a single bar reaches to its end, which is the time of the next one. */
function withNamedRange(item: object): object {
  const { target, evidence } = item as { target?: BarRange; evidence?: { barCount?: number } }
  return target && evidence?.barCount === 1 ? { ...item, target: { ...target, toMs: target.fromMs } } : item
}

/** The instrument, the timeframe and the days of a reading. A tool may have taken another timeframe than the chart's. */
function subjectOf(value: unknown, reading: Reading): string | undefined {
  if (Array.isArray(value)) return value.map((item) => subjectOf(item, reading)).find(Boolean)
  if (!isPlainRecord(value)) return undefined
  const { instrumentId, interval, fromMs, toMs } = value
  const instrument = typeof instrumentId === 'string' ? reading.markets.catalogue.find(instrumentId) : undefined
  if (!instrument || typeof interval !== 'string') {
    return Object.values(value)
      .map((item) => subjectOf(item, reading))
      .find(Boolean)
  }
  const times = [fromMs, toMs].filter((timeMs) => typeof timeMs === 'number')
  return tellSeries({ instrument, interval }, times, reading)
}

function tellSeries(bars: NamedBars, timesMs: readonly number[], { language }: Reading): string {
  const { instrument, interval } = bars
  const days = [...new Set(timesMs.map((timeMs) => barTimeForModel(timeMs, bars)))].join(' to ')
  return [`${nameIn(instrument, language)} ${instrument.displaySymbol}`, interval, days].filter(Boolean).join(', ')
}

function tellValue(value: unknown, about: Partial<NamedBars>, reading: Reading): unknown {
  const { markets, language } = reading
  if (typeof value === 'number') return Number.isInteger(value) ? value : Number(value.toPrecision(DIGITS))
  if (typeof value === 'string') {
    const instrument = markets.catalogue.find(value)
    return instrument ? `${nameIn(instrument, language)} ${instrument.displaySymbol}` : value
  }
  if (Array.isArray(value)) return value.map((item) => tellValue(item, about, reading))
  if (!isPlainRecord(value)) return value
  const { instrumentId, interval } = value
  const own = typeof instrumentId === 'string' ? markets.catalogue.find(instrumentId) : undefined
  const subject = { ...about, ...(own && { instrument: own }), ...(typeof interval === 'string' && { interval }) }
  return Object.fromEntries(
    Object.entries(value).flatMap(([key, item]) => {
      if (key === 'instrumentId' && own)
        return [
          ['name', nameIn(own, language)],
          [key, own.displaySymbol],
        ]
      if (key.endsWith('Ms') && typeof item === 'number' && item > MIN_MOMENT_MS) {
        return [[key.slice(0, -'Ms'.length), tellTime(item, BAR_TIMES.has(key), subject)]]
      }
      return [[key, tellValue(item, subject, reading)]]
    }),
  )
}

function tellTime(timeMs: number, isOfBar: boolean, { instrument, interval }: Partial<NamedBars>): string {
  if (isOfBar && instrument && interval) return barTimeForModel(timeMs, { instrument, interval })
  return timeForModel(timeMs, instrument)
}
