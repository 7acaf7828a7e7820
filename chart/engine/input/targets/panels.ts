import type { ChartContext } from '#chart/engine/assembly/ChartContext.ts'
import type { SubPanel, SubPanelDivider } from '#chart/engine/frames/layout/SubPanel.ts'
import { contains } from '#chart/engine/frames/Surface.ts'
import { layoutSubPanelHeaderButtons } from '#chart/engine/panels/header/layoutSubPanelHeaderButtons.ts'
import type { ViewportConfig } from '#chart/engine/viewport/ReadonlyViewport.ts'
import { distance, type Point } from '#packages/core/math/Point.ts'

/** How many CSS px a finger may miss a divider by. There is more room below, where only a title lies, than above. */
export const DIVIDER_TOUCH_SLOP = { above: 8, below: 12 }

interface SubPanelButtonHit {
  index: number
  kind: 'collapse' | 'close'
}

/** On a phone the zones are larger than the buttons and may overlap; the nearest centre wins. */
export function hitTestSubPanelHeaderButtons(
  panels: readonly SubPanel[],
  config: ViewportConfig,
  mobile: boolean,
  point: Point,
): SubPanelButtonHit | undefined {
  let nearest: SubPanelButtonHit | undefined
  let nearestPx = Infinity
  for (const [index, panel] of panels.entries()) {
    const layout = layoutSubPanelHeaderButtons(panel, config, mobile)
    for (const kind of ['collapse', 'close'] as const) {
      if (!contains(layout[`${kind}Hit`], point)) continue
      const awayPx = distance(point, { x: layout[`${kind}CenterX`], y: layout.centerY })
      if (awayPx < nearestPx) [nearest, nearestPx] = [{ index, kind }, awayPx]
    }
  }
  return nearest
}

export function hitSubPanelButton(context: ChartContext, point: Point): SubPanelButtonHit | undefined {
  return hitTestSubPanelHeaderButtons(context.subPanels, context.viewport.getConfig(), context.mobile, point)
}

/** Presses the panel button at the point. Returns false when there is none. */
export function activateSubPanelButton(context: ChartContext, point: Point): boolean {
  const hit = hitSubPanelButton(context, point)
  if (!hit) return false
  const { type } = context.subPanels[hit.index]!
  if (hit.kind === 'collapse') context.renderPipeline.togglePanelCollapse(type)
  else context.host.onRemoveIndicator?.(type)
  return true
}

export function findDivider(
  { subPanelDividers }: ChartContext,
  point: Point,
  { above, below } = { above: 0, below: 0 },
): SubPanelDivider | undefined {
  return subPanelDividers.find((divider) =>
    contains({ ...divider, y: divider.y - above, height: divider.height + above + below }, point),
  )
}

export function findPanelByHandle({ subPanels }: ChartContext, point: Point): SubPanel | undefined {
  return subPanels.find((panel) => contains(panel.dragHandle, point))
}

export function findPanelAtY({ subPanels }: ChartContext, y: number): SubPanel | undefined {
  return subPanels.find(({ top, height }) => y >= top && y <= top + height)
}
