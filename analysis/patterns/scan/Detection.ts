import type {
  PatternDirection,
  PatternLevels,
  PatternLine,
  PatternScale,
  PatternStructure,
} from '#packages/core/analysis/patterns.ts'
import type { PatternId, PatternState } from '#packages/core/analysis/patternVocabulary.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import { meanIn } from '#packages/core/indicators/series/spans.ts'
import { roundTo } from '#packages/core/math/roundTo.ts'
import { unit, valueAt, type BarPoint, type Line } from './geometry.ts'
import { SCAN } from './options.ts'

const MIRROR_ROLES: Partial<Record<string, string>> = {
  top1: 'bottom1',
  top2: 'bottom2',
  top3: 'bottom3',
  crest: 'trough',
}
const MIRROR_LINE_ROLES: Partial<Record<PatternLine['role'], PatternLine['role']>> = { upper: 'lower', lower: 'upper' }
const MIRROR_DIRECTIONS = { bullish: 'bearish', bearish: 'bullish', neutral: 'neutral' } as const

interface DetectionLine {
  role: PatternLine['role']
  from: BarPoint
  to: BarPoint
}

/** What became of a structure. Its moments are bar indexes. */
export interface Outcome {
  state: PatternState
  levels: PatternLevels
  confirmed?: number
  resolved?: number
}

/** A structure while the engine works on it: placed by bar indexes, in the prices of its context. */
export interface Detection extends Outcome {
  pattern: PatternId
  direction: PatternDirection
  /** The bars whose times make the structure's identifier. */
  anchors: number[]
  pivots: (BarPoint & { role: string })[]
  lines: DetectionLine[]
  start: number
  end: number
  detected: number
  quality: number
  /** Given where later bars change `quality`, because only this one may decide between structures. */
  firstQuality?: number
}

/** A detection in real prices, with its identifier. */
export interface Finding extends Detection {
  id: string
  scale: PatternScale
}

export function withRoles(points: readonly BarPoint[], roles: readonly string[]): Detection['pivots'] {
  return points.map(({ index, price }, i) => ({ index, price, role: roles[i]! }))
}

export function lineAlong(role: DetectionLine['role'], line: Line, first: number, last: number): DetectionLine {
  return { role, from: { index: first, price: valueAt(line, first) }, to: { index: last, price: valueAt(line, last) } }
}

/** The bar up to which a structure's lines are drawn. */
export function lastDrawnBar(
  { confirmed, resolved }: Pick<Outcome, 'confirmed' | 'resolved'>,
  bars: BarColumns,
): number {
  return confirmed ?? resolved ?? bars.length - 1
}

export function mirrorDetection(detection: Detection): Detection {
  const flip = ({ index, price }: BarPoint) => ({ index, price: -price })
  const { breakout, target, invalidation } = detection.levels
  return {
    ...detection,
    direction: MIRROR_DIRECTIONS[detection.direction],
    pivots: detection.pivots.map((pivot) => ({ ...flip(pivot), role: MIRROR_ROLES[pivot.role] ?? pivot.role })),
    lines: detection.lines.map(({ role, from, to }) => ({
      role: MIRROR_LINE_ROLES[role] ?? role,
      from: flip(from),
      to: flip(to),
    })),
    levels: { breakout: -breakout, target: -target, invalidation: -invalidation },
  }
}

export function toStructure(finding: Finding, { time, volume }: BarColumns): PatternStructure {
  const { id, pattern, direction, scale, state, levels, confirmed, resolved } = finding
  const toPoint = ({ index, price }: BarPoint) => ({ t: time[index]!, p: price })
  const usualVolume = confirmed === undefined ? 0 : meanIn(volume, confirmed - SCAN.volumeAverageBars, confirmed - 1)
  const breakoutVolumeRatio = usualVolume > 0 ? roundTo(volume[confirmed!]! / usualVolume, 2) : 0
  return {
    id,
    pattern,
    direction,
    scale,
    state,
    quality: roundTo(unit(finding.quality), 2),
    pivots: finding.pivots.map((pivot) => ({ ...toPoint(pivot), role: pivot.role })),
    lines: finding.lines.map(({ role, from, to }) => ({ role, from: toPoint(from), to: toPoint(to) })),
    // A tall pattern can point below zero, where no price is. 0 stands for no target.
    levels: { ...levels, target: Math.max(0, levels.target) },
    startT: time[finding.start]!,
    endT: time[finding.end]!,
    detectedAt: time[finding.detected]!,
    ...(confirmed !== undefined && { confirmedAt: time[confirmed]! }),
    ...(resolved !== undefined && { resolvedAt: time[resolved]! }),
    ...(breakoutVolumeRatio > 0 && { breakoutVolumeRatio }),
  }
}
