// The points and divergences that follow from the definitions alone. They depend on the strokes and on nothing else.
// A finding has no texts and no MACD areas yet, because a replay makes thousands that nobody reads.
import type { ChanLunContext } from '#analysis/chanlun/ChanLunContext.ts'
import { bottomOf, endOf, isBeyond, startOf, topOf, type Movement } from '#analysis/chanlun/structure/movements.ts'
import { resolveZhongShuExtent, type ChanLunZhongShuExtent } from '#analysis/chanlun/structure/pivots.ts'
import type { ChanLunDirection, ChanLunZhongShu } from '#packages/core/analysis/chanlun/ChanLunResult.ts'
import type { ChanLunDivergence, ChanLunSignal } from '#packages/core/analysis/chanlun/ChanLunSignal.ts'
import { FirstBelow, searchPreviousTrendZhongShu } from './searches.ts'
import { SIDES, type Side } from './sides.ts'

/** Keeps the slope of a movement that starts at a price of 0 finite. */
const MIN_SLOPE_BASE = 0.000001

type TheoryDivergenceRule = 'trend' | 'consolidation' | 'pullback'
type TheoryPointRule = 'first' | 'second' | 'weakSecond' | 'third'

interface Finding {
  side: Side
  zhongShu: ChanLunZhongShu
  /** The signal stands at the end of this movement. */
  exit: Movement
  /** By how much the force has dropped, from 0 to 1. */
  reduction: number
}

export interface TheoryPoint extends Finding {
  type: ChanLunSignal['type']
  rule: TheoryPointRule
}

export interface TheoryDivergence extends Finding {
  type: ChanLunDivergence['type']
  rule: TheoryDivergenceRule
  enter: Movement
}

export type TheoryFinding = TheoryPoint | TheoryDivergence

interface Pivot extends ChanLunZhongShuExtent {
  zhongShu: ChanLunZhongShu
}

/** Returns the findings pivot by pivot, the buy side first. */
export function findTheoryFindings(context: ChanLunContext): TheoryFinding[] {
  const pivots = context.zhongShus.map((zhongShu): Pivot => {
    const { movements, start, rawEnd, end, gg, dd } = resolveZhongShuExtent(context, zhongShu)
    return { zhongShu, movements, start, rawEnd, end, gg, dd }
  })
  const rulesFor = (movements: readonly Movement[]) => {
    const family = pivots.filter((pivot) => pivot.movements === movements)
    return SIDES.map((side) => new SideRules(side, movements, family))
  }
  const ofStrokes = rulesFor(context.bis)
  const ofSegments = rulesFor(context.xianDuans)

  const findings: TheoryFinding[] = []
  for (const pivot of pivots) {
    for (const rules of pivot.zhongShu.level === 'xd' ? ofSegments : ofStrokes) rules.apply(pivot, findings)
  }
  return findings
}

/** The lower end of a movement for a buy, the higher one for a sell. */
export function levelOf(movement: Movement, side: Side): number {
  return side.name === 'buy' ? bottomOf(movement) : topOf(movement)
}

/** The rules of one side on one level, with the searches that all pivots of that level share. */
class SideRules {
  private readonly leavingEnds: FirstBelow
  private readonly findPreviousTrendZhongShu: (pivot: Pivot) => Pivot | undefined

  constructor(
    private readonly side: Side,
    private readonly movements: readonly Movement[],
    family: Pivot[],
  ) {
    const ends = movements.map((movement) =>
      isSureTowards(movement, side.leaving) ? side.sign * endOf(movement).price : Infinity,
    )
    this.leavingEnds = new FirstBelow(ends)
    this.findPreviousTrendZhongShu = searchPreviousTrendZhongShu(family, side)
  }

  apply(pivot: Pivot, findings: TheoryFinding[]): void {
    const leave = this.findLeavingMovement(pivot)
    if (leave) this.compareForces(pivot, leave, findings)
    this.pushThirdTypePoint(pivot, findings)
  }

  private findLeavingMovement({ zhongShu, end }: Pivot): Movement | undefined {
    const { sign, leavingEdge } = this.side
    return this.movements[this.leavingEnds.find(end + 1, sign * zhongShu[leavingEdge])]
  }

  private findEnteringMovement({ start }: Pivot): Movement | undefined {
    let position = start - 1
    while (position >= 0 && !isSureTowards(this.movements[position], this.side.leaving)) position--
    return position >= 0 ? this.movements[position] : undefined
  }

  private compareForces(pivot: Pivot, exit: Movement, findings: TheoryFinding[]): void {
    const { side } = this
    const { zhongShu } = pivot
    const enter = this.findEnteringMovement(pivot)
    const reduction = enter && forceReduction(enter, exit)
    if (!enter || reduction === undefined) return

    // In a trend, the entering movement is the one that joins the two pivots.
    const previous = this.findPreviousTrendZhongShu(pivot)
    const rule = previous && enter.id > previous.end ? 'trend' : 'consolidation'
    findings.push({ type: side.divergence, rule, side, zhongShu, exit, reduction, enter })
    if (rule === 'trend') this.pushFirstAndSecondTypePoints(zhongShu, exit, reduction, findings)
  }

  private pushFirstAndSecondTypePoints(
    zhongShu: ChanLunZhongShu,
    leave: Movement,
    firstReduction: number,
    findings: TheoryFinding[],
  ): void {
    const { side } = this
    findings.push({ type: side.points[0], rule: 'first', side, zhongShu, exit: leave, reduction: firstReduction })

    const exit = this.findPullbackAfter(leave.id)
    if (!exit) return
    const holds = !isBeyond(levelOf(exit, side), levelOf(leave, side), side.leaving)
    const weakening = forceReduction(leave, exit)
    if (!holds && weakening === undefined) return

    const reduction = weakening ?? firstReduction
    if (!holds)
      findings.push({ type: side.divergence, rule: 'pullback', side, zhongShu, exit, reduction, enter: leave })
    findings.push({ type: side.points[1], rule: holds ? 'second' : 'weakSecond', side, zhongShu, exit, reduction })
  }

  private pushThirdTypePoint({ zhongShu, end }: Pivot, findings: TheoryFinding[]): void {
    const { side } = this
    const edge = zhongShu[side.turningEdge]
    const exit = this.findPullbackAfter(end)
    if (!exit || !isBeyond(endOf(this.movements[end + 1]!).price, edge, side.turning)) return
    if (isBeyond(levelOf(exit, side), edge, side.leaving)) return
    findings.push({ type: side.points[2], rule: 'third', side, zhongShu, exit, reduction: 0 })
  }

  /** The second movement after the position, if the first turns, the second pulls back, and both are sure. */
  private findPullbackAfter(position: number): Movement | undefined {
    const { movements, side } = this
    const pullback = movements[position + 2]
    const isThere = isSureTowards(movements[position + 1], side.turning) && isSureTowards(pullback, side.leaving)
    return isThere ? pullback : undefined
  }
}

function isSureTowards(movement: Movement | undefined, direction: ChanLunDirection): boolean {
  return movement?.direction === direction && movement.isSure
}

/** Undefined unless the exit is flatter than the entry. */
function forceReduction(enter: Movement, exit: Movement): number | undefined {
  const before = movementSlope(enter)
  const after = movementSlope(exit)
  return after < before ? 1 - after / before : undefined
}

/** The relative change of price for each bar. */
function movementSlope(movement: Movement): number {
  const start = startOf(movement)
  const end = endOf(movement)
  const change = Math.abs(end.price - start.price) / Math.max(Math.abs(start.price), MIN_SLOPE_BASE)
  return change / Math.max(1, end.index - start.index)
}
