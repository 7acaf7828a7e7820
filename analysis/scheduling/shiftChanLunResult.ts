/*
 * Moves a finished ChanLun result to the places its bars have once older bars stand in front, by
 * adding the same number to the bar indexes it carries. It works on copies, so the given result
 * keeps its old places. Fenxings and signals are moved directly, while segments are tied again to
 * the moved bis.
 */
import type { ChanLunBi, ChanLunFenxing, ChanLunResult } from '#packages/core/analysis/chanlun/ChanLunResult.ts'
import type { ChanLunDivergence, ChanLunSignal } from '#packages/core/analysis/chanlun/ChanLunSignal.ts'

/** The result as it lies after `addedBars` older bars were put in front, until the new one comes. */
export function shiftChanLunResult(result: ChanLunResult, addedBars: number): ChanLunResult {
  // With 100 added bars, an `index` of 5 becomes 105; all other fields are copied as they are.
  const shift = <Placed extends { index: number }>(placed: Placed): Placed => ({
    ...placed,
    index: placed.index + addedBars,
  })
  const shiftBi = (bi: ChanLunBi) => ({ ...bi, startFx: shift(bi.startFx), endFx: shift(bi.endFx) })
  // Besides its own place, a signal can name the bars that confirmed and invalidated it. One
  // without `invalidatedAt` does not gain the field, because spreading a falsy value adds nothing.
  const shiftSignal = <Signal extends ChanLunSignal | ChanLunDivergence>(signal: Signal): Signal => {
    const { explain } = signal
    return {
      ...shift(signal),
      explain: { ...explain, confirmedAt: explain.confirmedAt && shift(explain.confirmedAt) },
      ...('invalidatedAt' in signal && signal.invalidatedAt && { invalidatedAt: shift(signal.invalidatedAt) }),
    }
  }

  const { unfinishedBi } = result
  // Must come before the segments, which look up their first and last bi here by `id`. That needs
  // each such `id` to be the bi's position in the list.
  const bis = result.bis.map(shiftBi)
  return {
    ...result,
    // The `index` of a merged K-line is its place in the list, not a bar.
    mergedKlines: result.mergedKlines.map((line) => ({
      ...line,
      startIndex: line.startIndex + addedBars,
      endIndex: line.endIndex + addedBars,
      highIndex: line.highIndex + addedBars,
      lowIndex: line.lowIndex + addedBars,
    })),
    fenxings: result.fenxings.map(shift<ChanLunFenxing>),
    bis,
    xianDuans: result.xianDuans.map((segment) => ({
      ...segment,
      startBi: bis[segment.startBi.id]!,
      endBi: bis[segment.endBi.id]!,
    })),
    unfinishedBi: unfinishedBi && {
      ...unfinishedBi,
      startFx: shift(unfinishedBi.startFx),
      currentEndIndex: unfinishedBi.currentEndIndex + addedBars,
    },
    buySellPoints: result.buySellPoints.map(shiftSignal),
    divergences: result.divergences.map(shiftSignal),
    theoryBuySellPoints: result.theoryBuySellPoints?.map(shiftSignal),
    theoryDivergences: result.theoryDivergences?.map(shiftSignal),
    assistedBuySellPoints: result.assistedBuySellPoints?.map(shiftSignal),
    assistedDivergences: result.assistedDivergences?.map(shiftSignal),
  }
}
