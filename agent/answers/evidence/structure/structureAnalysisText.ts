// What a structure analysis says, for its card and for a copied answer.
import { levelDecimals } from '#agent/answers/answerInstrument.ts'
import { barEndDate } from '#agent/answers/evidence/cards/evidenceTimes.ts'
import { formatNumber, formatPct, formatPrice } from '#agent/answers/evidence/cards/evidenceNumbers.ts'
import { agentDateText, agentTimeZoneFor } from '#agent/asking/data/agentTimes.ts'
import type { Translate } from '#app/i18n/i18n.ts'
import { joinSentences, listTexts, withNote } from '#app/i18n/joinTexts.ts'
import { formatClockInZone } from '#app/i18n/time/zoneTexts.ts'
import { translateTimeframeLabel } from '#app/i18n/translateTimeframeLabel.ts'
import {
  STRUCTURE_INTERVALS,
  type StructureAnalysisEvidence,
  type StructureAnalysisV2,
  type StructureInterval,
} from '#packages/core/agent/evidence/structureEvidence.ts'
import type { TrendDirection } from '#packages/core/agent/evidence/instrumentEvidence.ts'
import { isDatedTimeframe } from '#packages/core/markets/timeframes/isDatedTimeframe.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'

type Timeframe = StructureAnalysisEvidence['timeframes'][number]

/** In their order. */
const DIRECTIONS: TrendDirection[] = ['up', 'sideways', 'down', 'unknown']
/**
 * Start of the translation keys for these texts. Keys built with a band, direction or code after
 * it need a translation for each possible value.
 */
const ROOT = 'chartAgentStructure'

export interface StructureTextOptions {
  name?: string | undefined
  timeZone?: string | undefined
}

/** The whole card as plain text. Its parts are divided by blank lines. */
export function structureAnalysisText(
  item: StructureAnalysisEvidence,
  t: Translate,
  { name, timeZone }: StructureTextOptions = {},
): string {
  // Rows come already sorted, and each becomes one line in the block of timeframes below.
  const rows = structureRows(item).map((row) => structureTimeframeRowText(item, row, t, timeZone))
  const limits = item.limits.filter((limit) => limit.trim())
  // A part without content becomes false, undefined or an empty string here. All of these are
  // filtered out before joining, so an analysis without limits or events leaves no doubled blank
  // lines. The name is optional in the same way and takes its separator with it.
  const parts = [
    [name, structureAsOfText(item, t, timeZone)].filter(Boolean).join(' · '),
    structureStrengthText(item, t),
    [t(`${ROOT}.timeframe.title`), ...rows, structureResonanceText(item, t)].join('\n'),
    structureLadderSummary(item, t),
    limits.length > 0 && [t(`${ROOT}.limits.title`), ...limits].join('\n'),
    item.events?.map(({ text }) => text).join('\n'),
  ]
  return parts.filter(Boolean).join('\n\n')
}

/** The longest timeframe first. */
export function structureRows({ timeframes }: StructureAnalysisEvidence): Timeframe[] {
  // The place in STRUCTURE_INTERVALS stands for the length, so that list has to run from short to
  // long. An interval that isn't in it would get -1 and come last.
  const lengthOf = ({ interval }: { interval: StructureInterval }) => STRUCTURE_INTERVALS.indexOf(interval)
  // Sorts a copy, because sort works in place and would otherwise reorder the evidence itself.
  return [...timeframes].sort((one, other) => lengthOf(other) - lengthOf(one))
}

/**
 * Gives the label with the score, then the band, and for version 2 also the timeframe the analysis
 * is based on. Without a strength a single text says that there is none.
 */
function structureStrengthText(item: StructureAnalysisEvidence, t: Translate): string {
  const { strength } = item
  if (!strength) return t(`${ROOT}.strength.unavailable`)
  const parts = [`${t(`${ROOT}.strength.label`)} ${strength.score}`, t(`${ROOT}.band.${strength.band}`)]
  if (isVersion2(item)) parts.push(basisText(item, t))
  return parts.join(' · ')
}

/** Which bars the analysis rests on, and up to when. */
export function structureAsOfText(item: StructureAnalysisEvidence, t: Translate, timeZone?: string): string {
  const { asOf, instrumentId } = item
  // Intraday bars are told by date and clock time in the zone. Dated ones get only a date, which
  // barEndDate works out from the instrument, so `timeZone` has no effect on them.
  const isIntraday = !isDatedTimeframe(asOf.interval)
  const zone = timeZone ?? agentTimeZoneFor(instrumentId)
  const date = isIntraday ? agentDateText(asOf.time, zone) : barEndDate(asOf.time, instrumentId)
  const time = isIntraday ? formatClockInZone(asOf.time, zone) : ''
  // The text for a forming bar takes date and time as one value, and the filter keeps a dated bar
  // from ending in a space. The texts for a closed bar get the two separately.
  const ending = asOf.forming
    ? t(`${ROOT}.asOfForming`, { date: [date, time].filter(Boolean).join(' ') })
    : t(isIntraday ? `${ROOT}.set.asOfBar` : `${ROOT}.asOfClose`, { date, time })
  const basis = isVersion2(item) ? basisText(item, t) : translateTimeframeLabel(asOf.interval, t)
  return [basis, t(`chartAgent.evidence.adjustment.${asOf.adjustment}`), ending].join(' · ')
}

/**
 * One line for a timeframe: label and direction, then the facts, with the notes attached through
 * withNote. The card shows the same facts and notes, but lays them out itself.
 */
export function structureTimeframeRowText(
  item: StructureAnalysisEvidence,
  row: Timeframe,
  t: Translate,
  timeZone?: string,
): string {
  const isPrimary = isVersion2(item) && row.interval === item.timeframeSet.primary
  const timeframe = translateTimeframeLabel(row.interval, t)
  const label = isPrimary ? withNote(timeframe, t(`${ROOT}.set.primary`)) : timeframe
  // Must come before the direction is used: an unread timeframe says only that, without facts or
  // notes.
  if ('status' in row && row.status === 'unread') return `${label} ${t(`${ROOT}.status.unread`)}`
  const facts = [`${label} ${t(`${ROOT}.direction.${row.direction}`)}`, ...structureRowFacts(row, t)].join(' · ')
  const notes = structureRowNotes(item, row, t, timeZone)
  return notes.length > 0 ? withNote(facts, listTexts(notes)) : facts
}

export function structureRowFacts(row: Timeframe, t: Translate): string[] {
  // Rows without averages have no facts to tell. The check also narrows the type for the fields
  // read below.
  if (!('averages' in row)) return []
  // The averages that lie below are handed to the text as `above`: with 3 of 4 averages below, it
  // gets above 3 and total 4.
  const { averages: total, averagesBelow: above, rsi } = row
  // A total of 0 would say nothing, so that fact is left out, as is an RSI that isn't a finite
  // number.
  return [
    total > 0 && t(`${ROOT}.fact.averages`, { above, total }),
    isFiniteNumber(rsi) && t(`${ROOT}.fact.rsi`, { value: formatNumber(rsi, 0) }),
  ].filter((fact) => fact !== false)
}

export function structureRowNotes(
  item: StructureAnalysisEvidence,
  row: Timeframe,
  t: Translate,
  timeZone?: string,
): string[] {
  // An empty string when there is nothing to add, which drops the note about the time below.
  const time = structureRowAsOf(item, row, timeZone)
  return [
    'status' in row && row.status === 'limited' && t(`${ROOT}.status.limited`),
    row.forming && t(`${ROOT}.set.forming`),
    time && t(`${ROOT}.set.rowAsOf`, { time }),
  ].filter((note): note is string => Boolean(note))
}

/** When a timeframe's bars end, where that isn't the day of the analysis. */
export function structureRowAsOf(item: StructureAnalysisEvidence, row: Timeframe, timeZone?: string): string {
  // Only a version 2 row that was read, has bars and carries a positive time can tell when it
  // ends. Anything else gives an empty string, which callers take as no note.
  if (!isVersion2(item) || !('bars' in row) || row.status === 'unread' || !row.bars || row.time <= 0) return ''
  // The header already tells the time of the primary timeframe.
  if (row.interval === item.timeframeSet.primary) return ''
  const { instrumentId, asOf } = item
  const isIntraday = !isDatedTimeframe(row.interval)
  const zone = timeZone ?? agentTimeZoneFor(instrumentId)
  // Taking one off the time puts an intraday bar that ends exactly at midnight on the day it
  // covers, not on the next. The primary's time is treated alike below, so the two days can be
  // compared.
  const day = isIntraday ? agentDateText(row.time - 1, zone) : barEndDate(row.time, instrumentId)
  const text = isIntraday ? `${day} ${formatClockInZone(row.time, zone)}` : day
  // A stale row tells its time even if it falls on the day of the analysis, so this has to stand
  // before the comparison.
  if (row.stale) return text
  // Dated timeframes other than '1d' tell their end only when stale, since a different day is
  // normal for them.
  const isLonger = !isIntraday && row.interval !== '1d'
  // Worked out by the row's kind of timeframe, not by that of the analysis, so that like is
  // compared with like. If a '1d' row and the analysis end on the same day, nothing is told; if
  // the days differ, the row's day is.
  const primaryDay = isIntraday ? agentDateText(asOf.time - 1, zone) : barEndDate(asOf.time, instrumentId)
  return isLonger || day === primaryDay ? '' : text
}

/** Whether the timeframes agree. */
export function structureResonanceText(item: StructureAnalysisEvidence, t: Translate): string {
  // A direction that is absent is told as unknown, so callers can pass optional fields as they
  // are.
  const directionText = (direction: TrendDirection = 'unknown') => t(`${ROOT}.direction.${direction}`)
  // Other versions have a different resonance, with one outlier instead of groups and counts, and
  // their own set of texts.
  if (!isVersion2(item)) {
    const { code, direction, outlierDirection } = item.resonance
    return t(`${ROOT}.resonance.${code}`, {
      direction: directionText(direction),
      outlier: directionText(outlierDirection),
    })
  }
  const { code, direction, interval, longer, shorter, counts } = item.resonance
  const { selected, primary } = item.timeframeSet
  const join = t(`${ROOT}.set.join`)
  const labels = (intervals: readonly StructureInterval[]) =>
    intervals.map((one) => translateTimeframeLabel(one, t)).join(join)
  const unknown = t(`${ROOT}.resonance.unknown`)
  // There is no default, so a new code needs a case of its own here as well as its translation.
  switch (code) {
    case 'single':
      return t(`${ROOT}.set.resonance.single`, { interval: translateTimeframeLabel(interval ?? primary, t) })
    case 'all':
      return t(`${ROOT}.set.resonance.all`, { intervals: labels(selected), shared: directionText(direction) })
    case 'split':
      // Both groups are optional in the type. Without either of them the plain text for mixed
      // timeframes is used.
      if (!longer || !shorter) return t(`${ROOT}.resonance.mixed`)
      return t(`${ROOT}.set.resonance.split`, {
        longer: labels(longer.intervals),
        longerDirection: directionText(longer.direction),
        shorter: labels(shorter.intervals),
        shorterDirection: directionText(shorter.direction),
      })
    case 'mixed': {
      // Counts of up 2, sideways 0 and down 1 give two parts, up before down as in DIRECTIONS. The
      // filter lets a direction through only if it has a count, which is what makes `counts!`
      // hold.
      const told = DIRECTIONS.filter((one) => (counts?.[one] ?? 0) > 0).map((one) =>
        t(`${ROOT}.set.resonance.count`, { direction: directionText(one), count: counts![one] }),
      )
      return told.length > 0 ? t(`${ROOT}.set.resonance.mixed`, { counts: told.join(join) }) : unknown
    }
    case 'unknown':
      return unknown
  }
}

/** The levels around the close in one sentence, from the highest down. */
export function structureLadderSummary(
  { levels, close, instrumentId }: StructureAnalysisEvidence,
  t: Translate,
): string {
  // Also guards the reduce at the end, which has no initial value and would throw on an empty
  // list.
  if (levels.length === 0) return t(`${ROOT}.ladder.none`)
  const decimals = levelDecimals([close, ...levels.map(({ price }) => price)], instrumentId)
  const pivot = t('chartAgent.answer.pivot.current')
  // Distances are measured from the close: at a close of 200, a level at 210 is (210 - 200) / 200
  // * 100 = 5 percent away and one at 190 is -5. The copy made by toSorted leaves the item's own
  // order as it was.
  const told = levels
    .toSorted((one, other) => other.price - one.price)
    .map(({ kind, price, sources }) =>
      t(`${ROOT}.ladder.summaryItem`, {
        kind: t(`chartAgent.answer.level.${kind}`),
        price: formatPrice(price, decimals),
        sources: sources.join(t(`${ROOT}.set.join`)),
        distance: formatPct(((price - close) / close) * 100, true),
        pivot,
      }),
    )
  return t(`${ROOT}.ladder.summary`, { pivot, close: formatPrice(close, decimals), levels: told.reduce(joinSentences) })
}

/**
 * The gate to the fields that only version 2 has, such as timeframeSet. Exactly 2 counts, so
 * another version number would take the path of the older rules.
 */
export function isVersion2(item: StructureAnalysisEvidence): item is StructureAnalysisV2 {
  return item.rulesVersion === 2
}

function basisText({ asOf }: StructureAnalysisV2, t: Translate): string {
  return t(`${ROOT}.set.basis`, { interval: translateTimeframeLabel(asOf.interval, t) })
}
