/*
 * Turns a bar series into strokes, segments, pivots and signals, together with a diagnostic that
 * explains an empty outcome. Input is checked first, then one context passes through the structure
 * stages, which fill its lists in turn, and the signal searches read them along with the MACD
 * histogram. Theory signals are computed in both modes and assisted ones on request; the mode
 * decides which pair becomes the main one. Nothing is kept between calls, so a caller that grows a
 * series can only save work by passing in a hash.
 */
import { normalizeChanLunParams, type ChanLunParams } from '#packages/core/analysis/chanlun/chanLunParams.ts'
import type { ChanLunDiagnostic, ChanLunResult } from '#packages/core/analysis/chanlun/ChanLunResult.ts'
import type { ChanLunRuntimeInfo } from '#packages/core/analysis/chanlun/ChanLunSignal.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import { areValidBars, createChanLunContext, MIN_CHANLUN_BARS, type ChanLunContext } from './ChanLunContext.ts'
import { createChanLunRuntimeInfo, type BarsHash } from './provenance.ts'
import { findBuySellPoints, MIN_BIS_FOR_POINTS } from './signals/assisted/findBuySellPoints.ts'
import { findTheoryBuySellPoints } from './signals/findTheoryBuySellPoints.ts'
import { markInvalidatedSignals } from './signals/invalidation.ts'
import { calcChanLunMacd } from './signals/macd.ts'
import type { Signals } from './signals/sides.ts'
import { buildTrendSegments, buildZhongShus, findPreviewZhongShu, listZhongShus } from './structure/pivots.ts'
import { buildXianDuans } from './structure/segments.ts'
import { computeUnfinishedBi, extendStrokes } from './structure/strokes.ts'

const log = createLogger('ChanLunCalculator')

/**
 * The 10 in the text is `MIN_CHANLUN_BARS` written out, so a change there has to be repeated here.
 */
const FAILURES = {
  'invalid-data': 'K 线数据无效或时间未递增，无法计算缠论',
  'insufficient-data': 'K 线不足 10 根，无法运行缠论算法（至少需要 10 根有效 K 线）',
  'calculation-error': '缠论计算失败',
}
const NO_PIVOT = '当前数据未形成中枢（三笔重叠区），单边行情或参数过严；无中枢即无 1/2/3 类转折点。'
const NO_THEORY_POINT = '已形成中枢，但暂无严格定义的一、二、三类转折点；盘整背驰不会被标成一类点。'
const NO_ASSISTED_POINT = '已识别中枢但本区间暂无通过交易辅助过滤的转折点'

/**
 * The ChanLun engine. Bars are merged, their fractals joined to strokes, strokes grouped to segments, and the overlaps
 * of both found as pivots; points and divergences follow from how the price leaves a pivot.
 *
 * A result shows every signal as if it had always been known. `ChanLunTimeline` adds when it became known.
 */
export class ChanLunCalculator {
  /** Never throws: a failure is an empty result with a diagnostic. `knownHash` covers the first of these bars. */
  calculate(candles: BarColumns, given: Partial<ChanLunParams> = {}, knownHash?: BarsHash): ChanLunResult {
    // Validity comes before length, so nine bars with a NaN among them are 'invalid-data'. An
    // empty series passes this check, as there is no bar to fail it, and is then reported as too
    // short.
    if (!areValidBars(candles, 0, candles.length)) return emptyResult('invalid-data')
    if (candles.length < MIN_CHANLUN_BARS) return emptyResult('insufficient-data')
    try {
      // Normalizing belongs inside the `try`: parameters may come from outside, and an exception
      // over them should end as a diagnostic too.
      const params = normalizeChanLunParams(given)
      const runtime = createChanLunRuntimeInfo('local-main', candles, params, knownHash)
      return analyze(createChanLunContext(candles, params), runtime)
    } catch (failure) {
      log.error(FAILURES['calculation-error'], messageOf(failure))
      return emptyResult('calculation-error')
    }
  }
}

/**
 * The order of the stages matters, since each reads lists that the earlier ones left in the
 * context. Pivots need strokes and segments, and the signals need the pivots.
 */
function analyze(context: ChanLunContext, runtime: ChanLunRuntimeInfo): ChanLunResult {
  const { candles, params } = context
  // The context starts with no bars uncovered. This call uncovers the whole series at once, where
  // a replay raises the count bar by bar.
  extendStrokes(context, candles.length)
  buildXianDuans(context)
  const nextZhongShuId = buildZhongShus(context)
  const trendSegments = buildTrendSegments(context)

  const macdHistogram = calcChanLunMacd(candles.close)
  const isAssisted = params.signalMode === 'assisted'
  const theory = findTheoryBuySellPoints(context, macdHistogram)
  const assisted = isAssisted ? findBuySellPoints(context, macdHistogram) : { buySellPoints: [], divergences: [] }
  for (const { buySellPoints, divergences } of [theory, assisted]) {
    markInvalidatedSignals(context, buySellPoints)
    // The signals share this one object with the result, so a change to it would show in all of
    // them.
    for (const { explain } of [...buySellPoints, ...divergences]) explain.runtime = runtime
  }

  // The chosen pair appears twice in the result, under the general names and under those of its
  // mode, as the same arrays.
  const active = isAssisted ? assisted : theory
  return {
    mergedKlines: context.mergedKlines,
    fenxings: context.fenxings,
    bis: context.bis,
    xianDuans: context.xianDuans,
    zhongShus: listZhongShus(context, nextZhongShuId),
    previewZhongShu: findPreviewZhongShu(context),
    trendSegments: trendSegments.length > 0 ? trendSegments : undefined,
    unfinishedBi: computeUnfinishedBi(context),
    ...active,
    activeSignalMode: params.signalMode ?? 'theory',
    theoryBuySellPoints: theory.buySellPoints,
    theoryDivergences: theory.divergences,
    assistedBuySellPoints: assisted.buySellPoints,
    assistedDivergences: assisted.divergences,
    diagnostic: diagnose(context, active),
    runtime,
  }
}

/**
 * The first case that fits wins. Three strokes that form one pivot get past the pivot check and
 * are then reported as too few strokes. Divergences do not count here: a result that has them but
 * no points still gets a message.
 */
function diagnose({ bis, zhongShus, params }: ChanLunContext, { buySellPoints }: Signals): ChanLunDiagnostic {
  if (buySellPoints.length > 0) return { code: 'ok', message: '' }
  if (zhongShus.length === 0) return { code: 'no-zhongshu', message: NO_PIVOT }
  if (bis.length < MIN_BIS_FOR_POINTS) {
    const message = `笔数量 ${bis.length} 条，少于识别转折点所需的 5 条，可放宽笔参数或切换更长周期`
    return { code: 'insufficient-bis', message }
  }
  // The code is 'ok' even though there is no point, so a reader has to look at the message to tell
  // this from success.
  return { code: 'ok', message: params.signalMode === 'assisted' ? NO_ASSISTED_POINT : NO_THEORY_POINT }
}

/**
 * The optional fields, among them `runtime` and the lists by mode, are left out, so readers must
 * cope with their absence. The parameter type admits just the codes that have a text in
 * `FAILURES`.
 */
function emptyResult(code: keyof typeof FAILURES): ChanLunResult {
  return {
    mergedKlines: [],
    fenxings: [],
    bis: [],
    xianDuans: [],
    zhongShus: [],
    buySellPoints: [],
    divergences: [],
    diagnostic: { code, message: FAILURES[code] },
  }
}
