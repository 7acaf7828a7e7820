// `chanlun.*`: what the ChanLun engine knew at each bar. A signal is true on the bar that first shows it, and only there.
import type {
  ChanLunEvent,
  ChanLunMoment,
  ChanLunReplayer,
  CreateChanLunReplayer,
} from '#packages/core/analysis/chanlun/ChanLunReplayer.ts'
import type { ChanLunZhongShu } from '#packages/core/analysis/chanlun/ChanLunResult.ts'
import type { PineRun } from '#pine/interpreter/run/PineRun.ts'
import { builtin, type PineBuiltinTable } from '#pine/runtime/PineBuiltin.ts'
import type { PineValue } from '#pine/runtime/values/PineValue.ts'

const NO_ENGINE = '当前运行环境没有缠论引擎，chanlun.* 不会给出信号'
const NOTHING: ChanLunMoment = { bis: [], zhongShus: [], events: [] }

/**
 * The members of one table share `replay`, which is created at the first read with the parameters
 * of the run that reads. A table therefore belongs to a single run and must be registered anew for
 * the next.
 */
export function registerChanLunFunctions(createReplay: CreateChanLunReplayer | undefined): PineBuiltinTable {
  let replay: ChanLunReplayer | undefined
  // Without an engine the script still runs: the log says so once, and `NOTHING` makes signals
  // false, levels na, and direction and strength 0.
  const observe = (run: PineRun): ChanLunMoment => {
    replay ??= createReplay?.(run.options.chanLunParams ?? {})
    if (!replay) run.events.warnOnce(NO_ENGINE)
    return replay?.advanceTo(run.candles, run.barIndex) ?? NOTHING
  }
  // The moment is fetched inside the handler, not in `bind`, because binding may come before the
  // first bar.
  const member = (read: (moment: ChanLunMoment, run: PineRun) => PineValue | undefined) =>
    builtin(
      [],
      ({ run }) =>
        () =>
          read(observe(run), run),
    )
  const isNew = (...types: ChanLunEvent['type'][]) =>
    member(({ events }) => events.some(({ type }) => types.includes(type)))
  // The stored closes are compared, also while a tick of the bar is played.
  const breaksPivot = (crosses: (before: number, now: number, zhongShu: ChanLunZhongShu) => boolean) =>
    member((moment, { candles: { close }, barIndex }) => {
      // On the first bar there is no close before it; the comparison with undefined is false, so
      // no break is reported. With `zg` at 10, closes of 10 and 10.1 break upwards, but 10.1 and
      // 10.2 do not, as the earlier one was already above.
      const zhongShu = latestClosedZhongShu(moment)
      return zhongShu !== undefined && crosses(close[barIndex - 1]!, close[barIndex]!, zhongShu)
    })

  return {
    'chanlun.bp1Buy': isNew('1buy'),
    'chanlun.bp1Sell': isNew('1sell'),
    'chanlun.bp2Buy': isNew('2buy'),
    'chanlun.bp2Sell': isNew('2sell'),
    'chanlun.bp3Buy': isNew('3buy'),
    'chanlun.bp3Sell': isNew('3sell'),
    'chanlun.bpAnyBuy': isNew('1buy', '2buy', '3buy'),
    'chanlun.bpAnySell': isNew('1sell', '2sell', '3sell'),
    'chanlun.divergenceBottom': isNew('bottom'),
    'chanlun.divergenceTop': isNew('top'),
    'chanlun.zsUpper': member((moment) => latestClosedZhongShu(moment)?.zg),
    'chanlun.zsLower': member((moment) => latestClosedZhongShu(moment)?.zd),
    'chanlun.zsBreakUp': breaksPivot((before, now, { zg }) => before <= zg && now > zg),
    'chanlun.zsBreakDown': breaksPivot((before, now, { zd }) => before >= zd && now < zd),
    'chanlun.biDirection': member(({ bis }) => {
      // Strokes that are not yet sure are passed over, so the direction stays that of the last
      // sure one.
      const bi = bis.findLast(({ isSure }) => isSure)
      if (!bi) return 0
      return bi.direction === 'up' ? 1 : -1
    }),
    'chanlun.signalStrength': member(({ events }) => Math.max(0, ...events.map(({ strength }) => strength ?? 0))),
  }
}

/** The pivot that ends last; of two that end together, the first. */
function latestClosedZhongShu({ zhongShus }: ChanLunMoment): ChanLunZhongShu | undefined {
  // An empty list skips the loop and gives undefined. The strict comparison is what keeps the
  // first of two equal ends.
  let latest = zhongShus[0]
  for (const zhongShu of zhongShus) if (zhongShu.endBiId > latest!.endBiId) latest = zhongShu
  return latest
}
