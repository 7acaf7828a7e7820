// Turns the findings of the theory into signals with their evidence.
import type { ChanLunContext } from '#analysis/chanlun/ChanLunContext.ts'
import type {
  ChanLunDivergence,
  ChanLunEvidence,
  ChanLunSignal,
} from '#packages/core/analysis/chanlun/ChanLunSignal.ts'
import type { Column } from '#packages/core/bars/BarColumns.ts'
import { byIndex, byIndexThenType } from './compactSignals.ts'
import { formatChanLunNumber, invalidationAt, type Invalidation } from './invalidation.ts'
import { calcMacdArea } from './macd.ts'
import { markAt, type Signals } from './sides.ts'
import { findTheoryFindings, levelOf, type TheoryDivergence, type TheoryPoint } from './theoryFindings.ts'

const DIVERGENCE_TRIGGERS = {
  trend: 'a+A+b+B+c 趋势结构中，c 段力度小于 b 段',
  consolidation: 'a+A+b 盘整结构中，离开段力度小于进入段',
  pullback: '一类点后的回抽创新极值，但回抽走势发生盘整背驰',
}
const TWO_PIVOTS = '存在两个同级别、同向且波动区间不重叠的中枢'
const WEAK_PULLBACK = '回抽走势相对一类点离开段发生盘整背驰'
const POINT_TRIGGERS = {
  buy: {
    first: () => [TWO_PIVOTS, '向下离开后一段力度小于进入段，趋势底背驰', '第一类向上转折确认'],
    second: () => ['一类向上转折后的第一次次级别回调不破其低点', '第二类向上转折确认'],
    weakSecond: () => ['一类向上转折后回调低点低于该转折点', WEAK_PULLBACK, '第二类向上转折确认（弱转折）'],
    third: (zg: number) => [
      '次级别走势完整向上离开中枢',
      `随后回试低点不低于 ZG(${formatChanLunNumber(zg)})`,
      '第三类向上转折确认',
    ],
  },
  sell: {
    first: () => [TWO_PIVOTS, '向上离开后一段力度小于进入段，趋势顶背驰', '第一类向下转折确认'],
    second: () => ['一类向下转折后的第一次次级别反抽不过其高点', '第二类向下转折确认'],
    weakSecond: () => ['一类向下转折后反抽高点高于该转折点', WEAK_PULLBACK, '第二类向下转折确认（弱转折）'],
    third: (zd: number) => [
      '次级别走势完整向下离开中枢',
      `随后反抽高点不高于 ZD(${formatChanLunNumber(zd)})`,
      '第三类向下转折确认',
    ],
  },
}
/**
 * Chooses the entry of `LEVEL_TEXTS` that words the cancelling level. `weakSecond` shares the
 * wording of `second`, while a third-type point is cancelled at the pivot's edge and not at its
 * own price.
 */
const POINT_LEVELS = { first: 'first', second: 'second', weakSecond: 'second', third: 'turningEdge' } as const

export function findTheoryBuySellPoints(context: ChanLunContext, macdHistogram: Column): Signals {
  const buySellPoints: ChanLunSignal[] = []
  const divergences: ChanLunDivergence[] = []
  for (const finding of findTheoryFindings(context)) {
    // `enter` exists only on a divergence, so it tells the two kinds apart. A point that gained
    // such a field would land in the wrong list.
    if ('enter' in finding) divergences.push(describeDivergence(finding, macdHistogram))
    else buySellPoints.push(describePoint(finding))
  }
  // Findings come pivot by pivot, and the exit from an earlier pivot can lie on a later bar than
  // that from the next one. So the order of the bars has to be made here.
  return { buySellPoints: buySellPoints.sort(byIndexThenType), divergences: divergences.sort(byIndex) }
}

function describePoint({ type, rule, side, zhongShu, exit, reduction }: TheoryPoint): ChanLunSignal {
  // For `third` the edge is `zg` for a buy and `zd` for a sell. With a `zd` of 72, a sell at 62 is
  // cancelled from a close of 72.072 on, not from just above 62.
  const level = rule === 'third' ? zhongShu[side.turningEdge] : levelOf(exit, side)
  const triggers = POINT_TRIGGERS[side.name][rule](level)
  const explain = theoryEvidence(reduction, triggers, invalidationAt(side, [POINT_LEVELS[rule], level]))
  return Object.assign(markAt(exit, zhongShu, 'theory'), { type, strength: 1, explain })
}

/**
 * The MACD areas are for display and decide nothing here. A `pullback` finding is put in the
 * category `consolidation`, so only its trigger text still tells it apart.
 */
function describeDivergence(finding: TheoryDivergence, macdHistogram: Column): ChanLunDivergence {
  const { type, rule, side, zhongShu, enter, exit, reduction } = finding
  // An entering slope of 0.004 and an exit slope of 0.003 give a reduction of 0.25, shown as
  // 25.0%.
  const decay = `同级别走势力度衰减 ${(reduction * 100).toFixed(1)}%`
  const triggers = [DIVERGENCE_TRIGGERS[rule], decay, 'MACD 仅作辅助观察']
  return Object.assign(markAt(exit, zhongShu, 'theory'), {
    type,
    macdArea1: calcMacdArea(macdHistogram, enter),
    macdArea2: calcMacdArea(macdHistogram, exit),
    category: rule === 'trend' ? rule : ('consolidation' as const),
    explain: theoryEvidence(reduction, triggers, invalidationAt(side, ['divergence', levelOf(exit, side)])),
  })
}

/**
 * The conditions were all met before a finding got here, so every score but one is a constant, and
 * `totalScore` is not computed from the others. A third-type point passes a `divergenceScore` of
 * 0, as no forces are compared for it.
 */
function theoryEvidence(divergenceScore: number, triggers: string[], levels: Invalidation): ChanLunEvidence {
  return {
    structureScore: 1,
    divergenceScore,
    crossLevelScore: 0,
    timelinessScore: 1,
    penaltyScore: 0,
    totalScore: 1,
    confidence: 'high',
    triggers,
    missing: [],
    invalidation: levels.invalidation,
    invalidationRules: levels.invalidationRules,
  }
}
