import type { PassContext } from '#chart/engine/context/PassContext.ts'
import type { SubPanel } from '#chart/engine/frames/layout/SubPanel.ts'
import { fitTextToWidth } from '#chart/engine/legend/fitTextToWidth.ts'
import { canvasFont } from '#packages/core/theme/canvasFont.ts'
import { layoutSubPanelHeaderButtons } from './layoutSubPanelHeaderButtons.ts'
import { panelTitleOf, TITLE_INSET } from './panelTitle.ts'

/** The selector keeps phones from drawing an emoji. */
const EXPAND_GLYPH = '▶\uFE0E'

/** What stands still in a panel's top strip: the buttons and, when it is collapsed, its name. */
export function drawSubPanelHeader({ ctx, theme, viewport, mobile }: PassContext, panel: SubPanel): void {
  const config = viewport.getConfig()
  const { centerY, closeCenterX, collapseCenterX, legendRightLimit } = layoutSubPanelHeaderButtons(
    panel,
    config,
    mobile,
  )
  ctx.fillStyle = theme.colors.textSecondary
  ctx.textBaseline = 'middle'
  ctx.textAlign = 'center'
  ctx.font = canvasFont(13)
  ctx.fillText('×', closeCenterX, centerY)
  ctx.fillText(panel.collapsed ? EXPAND_GLYPH : '▼', collapseCenterX, centerY)

  const x = config.padding.left + TITLE_INSET
  if (!panel.collapsed || x >= legendRightLimit) return
  ctx.textAlign = 'left'
  const font = canvasFont(12, 600)
  ctx.font = font
  ctx.fillText(fitTextToWidth(ctx, `${EXPAND_GLYPH} ${panelTitleOf(panel)}`, legendRightLimit - x, font), x, centerY)
}
