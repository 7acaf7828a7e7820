import type { Instrument } from '#local-services/market/catalogue/Instrument.ts'
import type { Finding, Reading } from '#local-services/operations/agent/tools/AgentTool.ts'
import type { ChosenSeries } from '#local-services/operations/agent/tools/chosenSeries.ts'
import { nameIn } from '#local-services/operations/agent/wording/figures.ts'
import { dateKeyOfDay, MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import { zoneOffsetMs } from '#packages/core/markets/zones/zoneOffset.ts'
import { isPlainRecord } from '#packages/core/records/isRecord.ts'

/** Fields such as "fromMs" hold a moment when they are larger, else a span of time. */
const MIN_MOMENT_MS = 1e11
/** More than any price has. The rest comes from calculating. */
const DIGITS = 8

/**
 * What a language model reads of a finding. One that gives evidence is told as the answer shows it: its tables, and the
 * evidence with the names and dates that users see. Both may be used in the next call.
 */
export function tellFinding(finding: Finding<unknown>, digest: unknown, reading: Reading): unknown {
  const { evidence = [], blocks = [], clarifications = [] } = finding
  if (clarifications.length > 0) return { found: digest, missed: clarifications }
  if (evidence.length === 0) return digest
  const told = tellValue(digest, undefined, reading)
  const tables = blocks.map(({ title, fallbackText }) => `${title}\n${fallbackText}`)
  // The tools that read one series tell it so.
  const { series } = finding.data as { series?: ChosenSeries }
  const about = series
    ? tellSeries(series.instrument, series.interval, [], reading)
    : evidence.map((item) => subjectOf(item, reading)).find(Boolean)
  return { ...(about && { about }), ...(tables.length > 0 && { shown: tables }), evidence: told }
}

/** The instrument, the timeframe and the days of a reading. A tool may have taken another timeframe than the chart's. */
function subjectOf(value: unknown, reading: Reading): string | undefined {
  if (!isPlainRecord(value)) return undefined
  const { instrumentId, interval, fromMs, toMs } = value
  const instrument = typeof instrumentId === 'string' ? reading.markets.catalogue.find(instrumentId) : undefined
  if (!instrument || typeof interval !== 'string') {
    return Object.values(value)
      .map((item) => subjectOf(item, reading))
      .find(Boolean)
  }
  const times = [fromMs, toMs].filter((timeMs) => typeof timeMs === 'number')
  return tellSeries(instrument, interval, times, reading)
}

function tellSeries(
  instrument: Instrument,
  interval: string,
  timesMs: readonly number[],
  { language }: Reading,
): string {
  const days = timesMs.map((timeMs) => timeForModel(timeMs, instrument)).join(' to ')
  return [`${nameIn(instrument, language)} ${instrument.displaySymbol}`, interval, days].filter(Boolean).join(', ')
}

function tellValue(value: unknown, about: Instrument | undefined, reading: Reading): unknown {
  const { markets, language } = reading
  if (typeof value === 'number') return Number.isInteger(value) ? value : Number(value.toPrecision(DIGITS))
  if (typeof value === 'string') {
    const instrument = markets.catalogue.find(value)
    return instrument ? `${nameIn(instrument, language)} ${instrument.displaySymbol}` : value
  }
  if (Array.isArray(value)) return value.map((item) => tellValue(item, about, reading))
  if (!isPlainRecord(value)) return value
  const { instrumentId } = value
  const own = typeof instrumentId === 'string' ? markets.catalogue.find(instrumentId) : undefined
  const subject = own ?? about
  return Object.fromEntries(
    Object.entries(value).flatMap(([key, item]) => {
      if (key === 'instrumentId' && own)
        return [
          ['name', nameIn(own, language)],
          [key, own.displaySymbol],
        ]
      if (key.endsWith('Ms') && typeof item === 'number' && item > MIN_MOMENT_MS) {
        return [[key.slice(0, -'Ms'.length), timeForModel(item, subject)]]
      }
      return [[key, tellValue(item, subject, reading)]]
    }),
  )
}

/**
 * The date of a daily bar as the chart names it, and any other moment in the time of the instrument's market. Tools take
 * both.
 */
export function timeForModel(timeMs: number, instrument: Instrument | undefined): string {
  if (!instrument) return new Date(timeMs).toISOString()
  const { schedule } = instrument
  const day = schedule.dayOfDailyBar(timeMs)
  if (schedule.dailyBarTime(day) === timeMs) return dateKeyOfDay(day)
  const offsetMs = zoneOffsetMs(timeMs, schedule.profile.timezone)
  const minutes = Math.abs(offsetMs) / MINUTE_MS
  const twoDigits = (count: number) => String(Math.floor(count)).padStart(2, '0')
  const local = new Date(timeMs + offsetMs).toISOString().slice(0, -'.000Z'.length)
  return `${local}${offsetMs < 0 ? '-' : '+'}${twoDigits(minutes / 60)}:${twoDigits(minutes % 60)}`
}
