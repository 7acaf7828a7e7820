// The results that are computed when a question is sent: patterns with support and resistance, and the volume profile.
import { buildTechnicalReport } from '#analysis/report/buildTechnicalReport.ts'
import { findSupportResistance, type PriceLevel } from '#analysis/report/levels/findSupportResistance.ts'
import { computeVolumeProfile } from '#chart/engine/volume-profile/computeVolumeProfile.ts'
import { CLIENT_RESEARCH_LIMITS, type ClientResearchResult } from '#packages/core/agent/clientResearch.ts'
import { sliceBars, type BarColumns } from '#packages/core/bars/BarColumns.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { roundTo } from '#packages/core/math/roundTo.ts'
import type { VolumeProfileParams } from '#packages/core/indicators/VolumeProfileParams.ts'
import { chartFormulas } from '#agent/research/chartFormulas.ts'
import { engineText, nameText, tellNewest, windowOf } from './resultParts.ts'

const LIMITS = CLIENT_RESEARCH_LIMITS
/** The agent's service reads as many when it makes its own report. */
export const REPORT_BARS = 300
/**
 * With fewer bars than this no patterns result is made, not even its support and resistance.
 */
const FEWEST_REPORT_BARS = 10

/** Only figures travel. The service writes the texts of a report in the language of its answer. */
const WITHOUT_WORDS = { translate: (key: string) => key, priceText: String }

/**
 * Makes its own report from the newest bars instead of reading a result from the chart. Support
 * and resistance are found once and used twice: as input to the report and as part of what is
 * sent.
 */
export function patternsResearchSnapshot(
  all: BarColumns,
  { closedCount, priceDecimals }: { closedCount: number; priceDecimals: number },
): ClientResearchResult | undefined {
  // Where the report's bars begin in the full series. Positions in the report count from here,
  // which is why closedCount is shifted by it: of 1000 bars with 999 closed, the slice starts at
  // 700 and has 299 closed ones.
  const first = Math.max(0, all.length - REPORT_BARS)
  const bars = sliceBars(all, first, all.length)
  const window = windowOf(bars)
  if (!window || bars.length < FEWEST_REPORT_BARS) return undefined
  // Strength is divided by 100 and held between 0 and 1, so 87 becomes 0.87 and anything above 100
  // becomes 1.
  const describeLevel = ({ price, touches, effectiveStrength }: PriceLevel) => ({
    price: roundTo(price, priceDecimals),
    touches: Math.round(touches),
    strength: clamp(roundTo(effectiveStrength / 100, 2), 0, 1),
  })
  const levels = findSupportResistance(bars)
  // Pattern positions refer to the sliced bars, so their times must be read from "bars" and not
  // from "all". A pattern without a start position begins and ends on the same bar.
  const report = buildTechnicalReport(bars, {
    ...WITHOUT_WORDS,
    formulas: chartFormulas(bars),
    closedCount: closedCount - first,
    levels,
  })
  // They stand in the order in which they end.
  const patterns = tellNewest(
    report.patterns,
    LIMITS.patterns,
    ({ patternId, type, strength, position, startPosition = position }) => ({
      name: nameText(patternId),
      bias: type,
      fromMs: bars.time[startPosition]!,
      toMs: bars.time[position]!,
      confidence: clamp(roundTo(strength / 100, 2), 0, 1),
    }),
  )
  return {
    kind: 'patterns',
    engine: 'pattern-engine+sr-v8',
    ...window,
    data: {
      patterns,
      supports: levels.supports.slice(0, LIMITS.levels.maxItems).map(describeLevel),
      resistances: levels.resistances.slice(0, LIMITS.levels.maxItems).map(describeLevel),
    },
  }
}

/** Of the bars that start within the range. */
export function volumeProfileResearchSnapshot(
  all: BarColumns,
  { fromMs, toMs }: { fromMs: number; toMs: number },
  params: Pick<VolumeProfileParams, 'rowCount' | 'valueAreaPercent'>,
  priceDecimals: number,
): ClientResearchResult | undefined {
  // A chart is mostly looked at near its end.
  const end = all.time.findLastIndex((time) => time <= toMs) + 1
  // Starts just after the last bar before the range. For bars at 10, 20, 30 and 40 and a range
  // from 15 to 35, the slice runs from index 1 up to but not including 3, which leaves 20 and 30.
  // When no bar comes before the range, -1 + 1 gives index 0. Both searches need times in
  // ascending order.
  const bars = sliceBars(all, all.time.findLastIndex((time) => time < fromMs) + 1, end)
  const window = windowOf(bars)
  // The limits also shape the engine text below, which names the values that were really used: a
  // setting of 500 rows is calculated and labelled as 100.
  const rowCount = clamp(Math.round(params.rowCount), 10, 100)
  const valueAreaPct = clamp(params.valueAreaPercent, 50, 95)
  const {
    levels,
    poc,
    vahPrice: vah,
    valPrice: val,
    totalVolume,
  } = computeVolumeProfile(bars, { rowCount, valueAreaPct })
  // Two levels are needed to measure the height of a row, and a positive volume to divide by. The
  // negated comparison turns NaN away too.
  if (!window || levels.length < 2 || !(totalVolume > 0) || ![poc, vah, val].every(isFiniteNumber)) return undefined
  // A level's price is taken as the middle of its row. With levels at 100 and 102 half a row is 1,
  // so the first spans 99 to 101. The distance of the first two is used for all rows. The bins are
  // sent by falling volume, and their percentages refer to the whole volume, so they needn't add
  // up to 100 once the list is cut.
  const halfRow = (levels[1]!.price - levels[0]!.price) / 2
  const round = (price: number) => roundTo(price, priceDecimals)
  return {
    kind: 'volume_profile',
    engine: engineText('volume-profile', `rows${rowCount}`, `va${Math.round(valueAreaPct)}`),
    ...window,
    data: {
      poc: round(poc),
      vah: round(vah),
      val: round(val),
      bins: levels
        .toSorted((a, b) => b.volume - a.volume)
        .slice(0, LIMITS.bins.maxItems)
        .map(({ price, volume }) => ({
          priceLow: round(price - halfRow),
          priceHigh: round(price + halfRow),
          volumePct: clamp(roundTo((volume / totalVolume) * 100, 2), 0, 100),
        })),
    },
  }
}
