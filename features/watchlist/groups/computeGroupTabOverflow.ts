/** The measurements of the tabs, in CSS px. */
interface TabMeasures {
  groupIds: readonly string[]
  /** The width of each group's tab. */
  widths: readonly number[]
  allTabWidth: number
  /** 0 until it has been measured. */
  availableWidth: number
  moreButtonWidth: number
  gap: number
  activeGroupId?: string
}

/**
 * Gives the ids that fit and the rest, both in the groups' order, except that an active group from
 * the overflow goes last among the visible.
 */
export function computeGroupTabOverflow(measures: TabMeasures): { visibleIds: string[]; overflowIds: string[] } {
  const { groupIds, activeGroupId } = measures
  const fitted = groupIds.slice(0, countFitting(measures))
  if (activeGroupId && groupIds.includes(activeGroupId) && !fitted.includes(activeGroupId)) {
    // On an empty list this just inserts the active id, so that it shows even where nothing fits.
    fitted.splice(-1, 1, activeGroupId)
  }
  return { visibleIds: fitted, overflowIds: groupIds.filter((id) => !fitted.includes(id)) }
}

function countFitting({ groupIds, widths, allTabWidth, availableWidth, moreButtonWidth, gap }: TabMeasures): number {
  let usedWidth = allTabWidth
  const rightEdges = groupIds.map((_, index) => (usedWidth += gap + Math.max(0, widths[index] ?? 0)))
  // Without overflow no button is needed, so its width counts only below this line.
  if (availableWidth <= 0 || usedWidth <= availableWidth) return groupIds.length
  return rightEdges.filter((edge) => edge + gap + moreButtonWidth <= availableWidth).length
}
