import type { Finding, Reading } from '#local-services/operations/agent/tools/AgentTool.ts'
import type { ChosenSeries } from '#local-services/operations/agent/tools/chosenSeries.ts'
import { nameIn } from '#local-services/operations/agent/wording/figures.ts'
import type { BarRange } from '#packages/core/agent/AgentChartContext.ts'
import { EVIDENCE_ID_PREFIX } from '#packages/core/agent/contract.ts'
import { isPlainRecord } from '#packages/core/records/isRecord.ts'
import { isSignedField } from './facts/figures.ts'
import { barEndForModel, barTimeForModel, timeForModel, type NamedBars } from './modelTimes.ts'
import { recordText } from './recordText.ts'

/** These fields hold when a bar opened. Others that end with "Ms" hold a moment. */
const BAR_TIMES = new Set(['fromMs', 'toMs', 'barMs', 'firstBarMs', 'lastBarMs', 'entryTimeMs', 'exitTimeMs'])
/** Holds when the latest bar ended. */
const BAR_END = 'latestBarMs'
/** What the program alone uses, or says again elsewhere. */
const UNTOLD = new Set([
  'kind',
  'toolName',
  'retrievedAt',
  'displaySymbol',
  'exchange',
  'timezone',
  'rangeKind',
  'visibleBarCount',
  'rulesVersion',
  'untrustedText',
  'codeSha256',
  'codeSource',
  'engine',
])
/** Ids of evidence, the routes that it came from, and the usual states. */
const UNTOLD_TEXT = new RegExp(`^(?:${EVIDENCE_ID_PREFIX}|/|(?:complete|ready|succeeded|named|current_chart)$)`)
/** Datasets write dates so. */
const SHORT_DATE = /^(20\d\d)([01]\d)([0-3]\d)$/
const ISO_TIME = /^\d{4}-\d\d-\d\dT[\d:.]+Z$/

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
  const subject = series ? { bars: series, timesMs: [] } : subjectOf(read, reading)
  const shown = new Set(blocks.flatMap(({ title }) => title ?? []))
  const facts = recordText(tellValue(read, subject?.bars ?? {}, reading), shown)
  const tables = blocks.map(({ title, fallbackText }) => `${title}\n${fallbackText}`)
  return [subject && tellSubject(subject, reading), facts, ...tables].filter(Boolean).join('\n\n')
}

/** What the text is about. Its first line says so, and the rest leaves it out. */
interface Subject {
  bars: NamedBars
  timesMs: readonly number[]
}

/** The range of a single bar reaches to its end, which is the time of the next one. */
function withNamedRange(item: object): object {
  const { target, evidence } = item as { target?: BarRange; evidence?: { barCount?: number } }
  return target && evidence?.barCount === 1 ? { ...item, target: { ...target, toMs: target.fromMs } } : item
}

/**
 * The instrument, the timeframe and the days of a reading. A tool may have taken another timeframe than the chart's. Several
 * readings each tell their own.
 */
function subjectOf(value: unknown, reading: Reading): Subject | undefined {
  if (Array.isArray(value)) return value.length === 1 ? subjectOf(value[0], reading) : undefined
  if (!isPlainRecord(value)) return undefined
  const { instrumentId, interval, fromMs, toMs } = value
  const instrument = typeof instrumentId === 'string' ? reading.markets.catalogue.find(instrumentId) : undefined
  if (!instrument || typeof interval !== 'string') {
    return Object.values(value)
      .map((item) => subjectOf(item, reading))
      .find(Boolean)
  }
  return { bars: { instrument, interval }, timesMs: [fromMs, toMs].filter((timeMs) => typeof timeMs === 'number') }
}

function tellSubject({ bars, timesMs }: Subject, { language }: Reading): string {
  const { instrument, interval } = bars
  const days = [...new Set(timesMs.map((timeMs) => barTimeForModel(timeMs, bars)))].join(' to ')
  return [`${nameIn(instrument, language)} ${instrument.displaySymbol}`, interval, days].filter(Boolean).join(', ')
}

/** Each of several records names its instrument and timeframe, also the one that the text is about. */
function tellValue(value: unknown, about: Partial<NamedBars>, reading: Reading, isOneOfMany = false): unknown {
  if (typeof value === 'number') return Number.isInteger(value) ? value : Number(value.toPrecision(DIGITS))
  if (typeof value === 'string') return tellText(value, about, reading)
  if (Array.isArray(value)) return value.map((item) => tellValue(item, about, reading, value.length > 1))
  if (!isPlainRecord(value)) return value
  const { instrumentId, benchmarkInstrumentId, interval } = value
  const id = instrumentId ?? benchmarkInstrumentId
  const own = typeof id === 'string' ? reading.markets.catalogue.find(id) : undefined
  const subject = { ...about, ...(own && { instrument: own }), ...(typeof interval === 'string' && { interval }) }
  return Object.fromEntries(
    Object.entries(value).flatMap(([key, item]): [string, unknown][] => {
      if (key === 'instrumentId' && own) {
        return own === about.instrument && !isOneOfMany
          ? []
          : [['instrument', tellText(own.instrumentId, about, reading)]]
      }
      const isKnown =
        (key === 'interval' && item === about.interval && !isOneOfMany) ||
        (key === 'name' && own !== undefined) ||
        (key === 'date' && 'barMs' in value)
      const isEmpty = Array.isArray(item) && item.length === 0 && key !== 'items'
      if (isKnown || isEmpty || UNTOLD.has(key)) return []
      if (typeof item === 'string' && UNTOLD_TEXT.test(item)) return []
      if ((key.endsWith('Ms') || key === 'time') && typeof item === 'number') {
        if (item > MIN_MOMENT_MS) return [[key.replace(/Ms$/, ''), tellTime(item, key, subject)]]
        if (item === 0) return []
      }
      const told = tellValue(item, subject, reading)
      return [[key, typeof told === 'number' && told > 0 && isSignedField(key) ? `+${told}` : told]]
    }),
  )
}

function tellText(text: string, { instrument }: Partial<NamedBars>, { markets, language }: Reading): string {
  const named = markets.catalogue.find(text)
  if (named) return `${nameIn(named, language)} ${named.displaySymbol}`
  return ISO_TIME.test(text) ? timeForModel(Date.parse(text), instrument) : text.replace(SHORT_DATE, '$1-$2-$3')
}

function tellTime(timeMs: number, field: string, { instrument, interval }: Partial<NamedBars>): string {
  if (instrument && interval) {
    if (BAR_TIMES.has(field)) return barTimeForModel(timeMs, { instrument, interval })
    if (field === BAR_END) return barEndForModel(timeMs, { instrument, interval })
  }
  return timeForModel(timeMs, instrument)
}
