// The passes find one stretch of bars many times over. This picks the findings that are reported.
//
// Findings are judged one by one in the order of their detection, each against what was on show at its bar, by what was
// known at its bar. One that loses never comes back, even when the winner is displaced later. That is why the result
// holds nothing that a scan ending at its `detectedAt` would not have reported.
import { PATTERN_SCALES } from '#packages/core/analysis/patterns.ts'
import type { PatternId } from '#packages/core/analysis/patternVocabulary.ts'
import type { Finding } from './Detection.ts'
import { SCAN } from './options.ts'

/**
 * The finding that explains more turning points is preferred. These patterns count as this weight instead of their
 * number of pivots.
 */
const WEIGHTS: Partial<Record<PatternId, number>> = {
  triple_top: 5.5,
  triple_bottom: 5.5,
  head_shoulders_top: 5.5,
  head_shoulders_bottom: 5.5,
  double_top: 3.5,
  double_bottom: 3.5,
  rounding_top: 4,
  rounding_bottom: 4,
  box: 4,
}

/** One life of a structure: the shapes that it took under one identifier. */
interface Formation {
  latest: Finding
  shapes: Finding[]
}

/** With `acrossScales`, the findings of different scales compete too. */
export function consolidate(findings: Finding[], acrossScales: boolean): Finding[] {
  const formationsById = new Map<string, Formation[]>()
  const keptInScale = new Set<Finding>()
  const shown = new Set<Finding>()
  const withdraw = (finding: Finding) => {
    keptInScale.delete(finding)
    shown.delete(finding)
  }

  for (const next of findings.toSorted((a, b) => a.detected - b.detected || rankOf(b) - rankOf(a))) {
    const formations = formationsById.get(next.id) ?? []
    formationsById.set(next.id, formations)
    const finding = reform(formations, next, withdraw)
    if (!finding) continue

    const rivals = [...keptInScale].filter((kept) => kept.scale === finding.scale && competes(kept, finding))
    if (!rivals.every((rival) => displaces(finding, rival))) continue
    rivals.forEach(withdraw)
    keptInScale.add(finding)

    const others = acrossScales ? [...shown] : []
    if (others.some((other) => hasEnded(other, finding.detected) && isSameShape(other, finding))) continue
    const otherRivals = others.filter((other) => competes(other, finding))
    if (!otherRivals.every((rival) => displaces(finding, rival))) continue
    for (const rival of otherRivals) shown.delete(rival)
    shown.add(finding)
  }
  return [...shown]
}

/** Enters a finding among the earlier ones with its identifier. Returns it, under its final identifier, if it is news. */
function reform(formations: Formation[], next: Finding, withdraw: (finding: Finding) => void): Finding | undefined {
  const isKnownTo = ({ shapes }: Formation) => shapes.some((shape) => isSameShape(shape, next))
  const current = formations.at(-1)
  if (formations.slice(0, -1).some(isKnownTo) || (current && isSameShape(current.latest, next))) return undefined

  if (current && isConfirmed(current.latest, next.detected)) {
    current.shapes.push(next)
    return undefined
  }
  if (current && !hasEnded(current.latest, next.detected)) {
    withdraw(current.latest)
    current.shapes.push(next)
    return (current.latest = { ...next, id: current.latest.id })
  }
  const latest = current ? { ...next, id: `${next.id}:r${formations.length}` } : next
  formations.push({ latest, shapes: [next] })
  return latest
}

function competes(kept: Finding, next: Finding): boolean {
  if (hasEnded(kept, next.detected)) return false
  // A structure that still waits covers the bars up to now.
  const keptEnd = Math.min(kept.confirmed ?? Infinity, next.detected)
  const overlap = keptEnd - Math.max(kept.start, next.start)
  const lengths = [keptEnd - kept.start, next.detected - next.start]
  // A small structure that has broken out must not block a larger one of which it turns out to be a part.
  return kept.pattern === next.pattern || (kept.scale === next.scale && !isConfirmed(kept, next.detected))
    ? overlap >= SCAN.competingOverlap * Math.min(...lengths)
    : overlap >= SCAN.competingOverlapOfLonger * Math.max(...lengths)
}

function displaces(next: Finding, kept: Finding): boolean {
  if (isConfirmed(kept, next.detected)) return false
  const qualityOf = ({ firstQuality, quality }: Finding) => firstQuality ?? quality
  return (rankOf(next) - rankOf(kept) || weightOf(next) - weightOf(kept) || qualityOf(next) - qualityOf(kept)) > 0
}

function isSameShape(a: Finding, b: Finding): boolean {
  if (a.pattern !== b.pattern || a.pivots.length !== b.pivots.length) return false
  return a.pivots.every(({ index }, i) => index === b.pivots[i]!.index)
}

function isConfirmed({ confirmed = Infinity }: Finding, bar: number): boolean {
  return confirmed <= bar
}

function hasEnded({ resolved = Infinity }: Finding, bar: number): boolean {
  return resolved <= bar
}

function rankOf({ scale }: Finding): number {
  return PATTERN_SCALES.indexOf(scale)
}

function weightOf({ pattern, pivots }: Finding): number {
  return WEIGHTS[pattern] ?? pivots.length
}
