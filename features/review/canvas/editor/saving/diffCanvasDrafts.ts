/*
 * Lists what differs between the user's draft and the service's version of a canvas, for the
 * conflict dialog. Blocks are paired by `uid`, and a pair counts as changed when its JSON differs.
 */
import type { Translate } from '#app/i18n/i18n.ts'
import { blockName } from '#features/review/canvas/blockTexts.ts'
import type { CanvasDraft } from '#packages/core/canvas/CanvasBlock.ts'
import { isSameJson } from '#packages/core/records/isSameJson.ts'

export interface DraftDifference {
  /**
   * The sign before the uid tells the kind, and makes the key usable for a list in React.
   */
  key: string
  /** "added" is only in their version, "removed" only in mine. */
  kind: 'name' | 'changed' | 'added' | 'removed'
  name: string
}

/**
 * With blocks a and b in mine, and an altered b and a new c in theirs, the keys are ~b, +c and -a,
 * in that order.
 */
export function diffCanvasDrafts(t: Translate, mine: CanvasDraft, theirs: CanvasDraft): DraftDifference[] {
  const own = new Map(mine.blocks.map((block) => [block.uid, block]))
  const others = new Set(theirs.blocks.map(({ uid }) => uid))
  const differences: DraftDifference[] = []
  if (mine.name !== theirs.name) differences.push({ key: 'name', kind: 'name', name: theirs.name })
  for (const block of theirs.blocks) {
    const { uid } = block
    const twin = own.get(uid)
    if (!twin) differences.push({ key: `+${uid}`, kind: 'added', name: blockName(t, block) })
    else if (!isSameJson(twin, block)) differences.push({ key: `~${uid}`, kind: 'changed', name: blockName(t, block) })
  }
  for (const block of mine.blocks) {
    if (!others.has(block.uid)) differences.push({ key: `-${block.uid}`, kind: 'removed', name: blockName(t, block) })
  }
  return differences
}
