/*
 * Turns a finished ChanLun result into the compact form that is sent: strokes, segments, pivots,
 * signal points and one word for the trend. Pivots refer to strokes by index, so their dates are
 * looked up in the list of strokes. Lists are put in order of time where needed and then cut to
 * their newest items. Values that can't be found become NaN, which makes the shared helper pass
 * over the item.
 */
import {
  CLIENT_RESEARCH_LIMITS,
  type ClientResearchResult,
  type ResearchData,
} from '#packages/core/agent/clientResearch.ts'
import type { ChanLunParams } from '#packages/core/analysis/chanlun/chanLunParams.ts'
import type { ChanLunFenxing, ChanLunResult, ChanLunZhongShu } from '#packages/core/analysis/chanlun/ChanLunResult.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import { engineText, inOrderOf, tellNewest, windowOf, type ResultWindow } from './resultParts.ts'

type ChanLunData = ResearchData<'chanlun'>
type Movement = ChanLunData['strokes'][number]

const LIMITS = CLIENT_RESEARCH_LIMITS

export function chanlunResearchSnapshot(
  result: ChanLunResult,
  bars: BarColumns,
  { biProfile, signalMode }: Partial<ChanLunParams>,
): ClientResearchResult | undefined {
  // The span that the run reports goes first, since it need not match the bars now on the chart.
  // Those serve when the run gives no times.
  const window = windowOfRun(result) ?? windowOf(bars)
  if (!window) return undefined
  const { bis, xianDuans, zhongShus, unfinishedBi, buySellPoints, runtime, activeSignalMode } = result
  const strokes = tellNewest(bis, LIMITS.strokes, ({ direction, startFx, endFx }) =>
    movementOf(direction, startFx, endFx),
  )
  // The stroke in progress comes after the finished ones and is marked as unconfirmed. It can make
  // the list one longer than the limit, so the list is cut again below, which drops the oldest
  // stroke and keeps this one.
  if (unfinishedBi) {
    const { direction, startFx, currentEndTime, currentEndPrice } = unfinishedBi
    const end = { time: currentEndTime, price: currentEndPrice }
    strokes.push({ ...movementOf(direction, startFx, end), confirmed: false })
  }
  // The core's first stroke stands in when the pivot's own start isn't found. With neither, NaN
  // keeps the pivot from being sent without a date.
  const startOf = ({ startBiId, coreStartBiId }: ChanLunZhongShu) =>
    (bis[startBiId] ?? bis[coreStartBiId])?.startFx.time ?? NaN
  const pivots = inOrderOf(
    zhongShus.filter(({ isLocalCore }) => !isLocalCore),
    startOf,
  )
  // Points outside the loaded bars are left out. With no bars both comparisons are against
  // undefined and fail, so no point remains.
  const points = buySellPoints.filter(
    ({ invalidated, time }) => !invalidated && time >= bars.time[0]! && time <= bars.time.at(-1)!,
  )
  return {
    kind: 'chanlun',
    engine: engineText(
      runtime?.algorithmVersion ?? 'chanlun',
      biProfile ?? 'standard',
      activeSignalMode ?? signalMode ?? 'theory',
    ),
    ...window,
    data: {
      trend: chanlunTrend(result, bars.close.at(-1) ?? NaN),
      strokes: strokes.slice(-LIMITS.strokes.maxItems),
      segments: tellNewest(xianDuans, LIMITS.segments, ({ direction, startBi, endBi }) =>
        movementOf(direction, startBi.startFx, endBi.endFx),
      ),
      pivots: tellNewest(pivots, LIMITS.pivots, (pivot) => {
        const { level, zg, zd, endBiId, coreEndBiId } = pivot
        const toMs = (bis[endBiId] ?? bis[coreEndBiId])?.endFx.time ?? NaN
        return { level, fromMs: startOf(pivot), toMs, zg, zd }
      }),
      points: tellNewest(
        inOrderOf(points, ({ time }) => time),
        LIMITS.points,
        ({ type, time, price }) => ({ type, barMs: time, price }),
      ),
    },
  }
}

/** Where the last close stands to the last pivot of strokes and, when it lies inside, how that stands to the one before. */
export function chanlunTrend({ zhongShus }: Pick<ChanLunResult, 'zhongShus'>, close: number): ChanLunData['trend'] {
  // The two undefined entries in front make sure that slice(-2) has two places to fill. With a
  // single pivot, "before" is undefined and "last" is that pivot; with none, both are undefined.
  const [before, last] = [
    undefined,
    undefined,
    ...zhongShus
      .filter(({ level, isLocalCore }) => level !== 'xd' && !isLocalCore)
      .toSorted((a, b) => a.startBiId - b.startBiId || a.endBiId - b.endBiId),
  ].slice(-2)
  if (!last || !Number.isFinite(close)) return 'unknown'
  if (close > last.zg) return 'up'
  if (close < last.zd) return 'down'
  // Reached when the close lies within the last pivot, edges included. Say that runs from 10 to 12
  // and the close is 11: a previous pivot from 6 to 8 gives "up" because 10 is above 8, while one
  // from 8 to 11 overlaps and gives "sideways".
  if (before && last.zd > before.zg) return 'up'
  return before && last.zg < before.zd ? 'down' : 'sideways'
}

function windowOfRun({ runtime }: ChanLunResult): ResultWindow | undefined {
  // The loose comparison catches null as well as undefined, and lets a time of 0 through.
  if (runtime?.firstTime == null || runtime.lastTime == null) return undefined
  return { fromMs: runtime.firstTime, toMs: runtime.lastTime, barCount: Math.max(0, Math.round(runtime.bars)) }
}

function movementOf(
  direction: Movement['direction'],
  start: Pick<ChanLunFenxing, 'time' | 'price'>,
  end: Pick<ChanLunFenxing, 'time' | 'price'>,
): Movement {
  return { direction, fromMs: start.time, toMs: end.time, fromPrice: start.price, toPrice: end.price }
}
