// From bars to strokes. A new bar changes at most the last entry of each of the three lists, so every stage goes on
// from where its list ends. One calculation and a bar-by-bar replay therefore run the same code.
import type { ChanLunContext } from '#analysis/chanlun/ChanLunContext.ts'
import { DEFAULT_CHANLUN_PARAMS, type ChanLunParams } from '#packages/core/analysis/chanlun/chanLunParams.ts'
import type {
  ChanLunBi,
  ChanLunFenxing,
  ChanLunMergedKline,
  ChanLunUnfinishedBi,
} from '#packages/core/analysis/chanlun/ChanLunResult.ts'
import { lastIndexWhere } from '#packages/core/math/lastIndexWhere.ts'

/** Brings the merged K-lines, fractals and strokes up to the first `barCount` bars, which must be valid. */
export function extendStrokes(context: ChanLunContext, barCount: number): void {
  context.barCount = barCount
  // The order matters: fractals are read from the merged lines, and strokes from the fractals.
  mergeInclusiveKlines(context)
  detectFenxings(context)
  buildBis(context)
}

export function computeUnfinishedBi(context: ChanLunContext): ChanLunUnfinishedBi | undefined {
  const { candles, barCount, bis, params } = context
  const last = bis.at(-1)
  // While the last stroke is unsure its end can still move, so there is no fixed point to start
  // from.
  if (!last?.isSure) return undefined

  const startFx = last.endFx
  const rises = last.direction === 'down'
  const prices = rises ? candles.high : candles.low
  let end = startFx.index + 1
  // The strict comparison keeps the earliest bar among equal extremes.
  for (let i = end + 1; i < barCount; i++) if (rises ? prices[i]! > prices[end]! : prices[i]! < prices[end]!) end = i

  const mergedKlineCount = findMergedKlineIndex(context, end) - startFx.mergedIndex + 1
  return {
    direction: rises ? 'up' : 'down',
    startFx,
    currentEndPrice: prices[end]!,
    currentEndIndex: end,
    currentEndTime: candles.time[end]!,
    mergedKlineCount,
    reachedMinKlines: mergedKlineCount >= minBiKlinesOf(params),
  }
}

function mergeInclusiveKlines({ candles, barCount, mergedKlines }: ChanLunContext): void {
  let last = mergedKlines.at(-1)
  // Goes on after the last bar already absorbed, so no bar is merged twice.
  for (let i = last ? last.endIndex + 1 : 0; i < barCount; i++) {
    const high = candles.high[i]!
    const low = candles.low[i]!
    let direction: ChanLunMergedKline['direction'] = 0
    if (last) {
      // Both prices must move strictly. An equal high or low counts as containment, so 11..15 and
      // 12..15 merge.
      if (high > last.high && low > last.low) direction = 1
      else if (high < last.high && low < last.low) direction = -1
      else {
        absorbBar(last, i, high, low)
        continue
      }
    }
    const index = mergedKlines.length
    last = { index, startIndex: i, endIndex: i, high, highIndex: i, low, lowIndex: i, direction, klineCount: 1 }
    mergedKlines.push(last)
  }
}

/** A rising line keeps the higher high and low, a falling one the lower two, and the first line the union. */
function absorbBar(line: ChanLunMergedKline, index: number, high: number, low: number): void {
  if (line.direction === -1 ? high < line.high : high > line.high) {
    line.high = high
    line.highIndex = index
  }
  if (line.direction === 1 ? low > line.low : low < line.low) {
    line.low = low
    line.lowIndex = index
  }
  // Moves on even if neither price changed, since the next call resumes from here.
  line.endIndex = index
  line.klineCount++
}

/** No merged K-line contains its neighbour, so a fractal is simply where their direction turns. */
function detectFenxings({ candles, mergedKlines, fenxings }: ChanLunContext): void {
  const count = mergedKlines.length
  const last = fenxings.at(-1)
  // Only the last fractal can be unsure: a later one needs a line after it, which already puts two
  // behind the earlier one.
  if (last) last.isSure = last.mergedIndex + 2 < count

  // The first line has no direction and the last has no successor, so neither can be a fractal.
  for (let i = (last?.mergedIndex ?? 0) + 1; i < count - 1; i++) {
    const line = mergedKlines[i]!
    if (line.direction === mergedKlines[i + 1]!.direction) continue
    const isTop = line.direction === 1
    const index = isTop ? line.highIndex : line.lowIndex
    fenxings.push({
      type: isTop ? 'top' : 'bottom',
      mergedIndex: i,
      index,
      price: isTop ? line.high : line.low,
      time: candles.time[index]!,
      isSure: i + 2 < count,
    })
  }
}

function buildBis(context: ChanLunContext): void {
  const { fenxings, bis, params } = context
  // The minimum counts both end lines, so 5 lines mean a distance of 4.
  const minDistance = Math.max(minBiKlinesOf(params) - 1, params.biStrictMode ? 1 : 2)
  let end = bis.at(-1)?.endFx ?? fenxings[0]
  if (!end) return

  // Fractals after the last stroke's end that were passed over before are judged again, which
  // gives the same result.
  for (let i = fenxings.lastIndexOf(end) + 1; i < fenxings.length; i++) {
    const fenxing = fenxings[i]!
    // A top must lie above the current end whatever that end is: above a bottom to form a stroke,
    // above a top to replace it.
    if (fenxing.type === 'top' ? fenxing.price <= end.price : fenxing.price >= end.price) continue
    if (fenxing.type === end.type) {
      // The stroke is rebuilt from its old start to the new extreme and gets the same id back,
      // because ids are positions in the list. Before the first stroke, only the starting fractal
      // moves.
      const outgrown = bis.pop()
      if (outgrown) pushBi(context, outgrown.startFx, fenxing)
      end = fenxing
    } else if (fenxing.mergedIndex - end.mergedIndex >= minDistance) {
      pushBi(context, end, fenxing)
      end = fenxing
    }
  }

  const last = bis.at(-1)
  if (!last) return
  // Runs even when no stroke was added, because the end fractal may have become sure since the
  // last call.
  last.isSure = last.endFx.isSure
  last.status = last.isSure ? 'confirmed' : 'provisional'
}

function pushBi({ candles, bis, params }: ChanLunContext, startFx: ChanLunFenxing, endFx: ChanLunFenxing): void {
  const previous = bis.at(-1)
  // A successor fixes the stroke before it, since only the last one is ever popped.
  if (previous) {
    previous.isSure = true
    previous.status = 'sealed'
  }
  const bi: ChanLunBi = {
    id: bis.length,
    direction: endFx.type === 'top' ? 'up' : 'down',
    startFx,
    endFx,
    high: Math.max(startFx.price, endFx.price),
    low: Math.min(startFx.price, endFx.price),
    mergedKlineCount: endFx.mergedIndex - startFx.mergedIndex + 1,
    isSure: true,
    status: 'sealed',
  }
  bis.push(bi)
  // Otherwise the bounds take in the raw bars between the ends, which may reach past both fractal
  // prices.
  if (params.strictBiBounds) return
  for (let i = startFx.index; i <= endFx.index; i++) {
    bi.high = Math.max(bi.high, candles.high[i]!)
    bi.low = Math.min(bi.low, candles.low[i]!)
  }
}

function findMergedKlineIndex({ mergedKlines }: ChanLunContext, barIndex: number): number {
  // Merged lines cover the bars in order and without gaps, so the last one starting at or before
  // the bar holds it.
  return lastIndexWhere(mergedKlines.length, (i) => mergedKlines[i]!.startIndex <= barIndex)
}

function minBiKlinesOf({ minBiKlines }: ChanLunParams): number {
  // NaN and infinite values fall back to the default.
  return Number.isFinite(minBiKlines) ? minBiKlines : DEFAULT_CHANLUN_PARAMS.minBiKlines
}
