import { t } from '#app/i18n/i18n.ts'
import type { PassContext } from '#chart/engine/context/PassContext.ts'
import type { SubIndicatorEntry } from '#chart/engine/context/records.ts'
import { VOLUME_PANEL_TYPE, type SubPanel } from '#chart/engine/frames/layout/SubPanel.ts'
import { indicatorReadoutItems, type LegendValueItem } from '#chart/engine/legend/readouts/indicatorReadoutItems.ts'
import { fitTextToWidth, TextLine } from '#chart/engine/legend/TextLine.ts'
import { formatScriptValue } from '#chart/engine/legend/readouts/formatScriptValue.ts'
import { isScriptSubPanelKey } from '#chart/engine/panels/scriptPanelKey.ts'
import { getVolumeReadoutValues } from '#chart/engine/panels/volume/volumePanel.ts'
import { canvasFont } from '#packages/core/theme/canvasFont.ts'
import { layoutSubPanelHeaderButtons } from './layoutSubPanelHeaderButtons.ts'

/** The variation selector keeps phones from drawing the triangle as an emoji. */
const EXPAND_GLYPH = '▶\uFE0E'

/** The gap in CSS px between a label and its value. */
const LABEL_GAP = 4
const PAIR_GAP = { desktop: 10, phone: 6 }

/** The title begins this many CSS px from the plot's left edge, in line with the legend of the price pane. */
const TITLE_INSET = 6

/** Draws the static part of a panel's title strip: the buttons and, when it is collapsed, its name. */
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
  const font = canvasFont(12, 500)
  ctx.font = font
  ctx.fillText(fitTextToWidth(ctx, `${EXPAND_GLYPH} ${panelTitleOf(panel)}`, legendRightLimit - x, font), x, centerY)
}

/** Draws the panel's name and its values at one bar, as many as fit left of the buttons. */
export function drawSubPanelTitleLegend(
  context: PassContext,
  panel: SubPanel,
  entry: SubIndicatorEntry,
  index: number,
): void {
  const { ctx, viewport, mobile } = context
  const { textSecondary } = context.theme.colors
  const config = viewport.getConfig()
  const { centerY, legendRightLimit } = layoutSubPanelHeaderButtons(panel, config, mobile)
  const line = new TextLine(ctx, config.padding.left + TITLE_INSET, legendRightLimit)
  const font = canvasFont(12, 500)
  const title = fitTextToWidth(ctx, panelTitleOf(panel), legendRightLimit - line.x, font)
  if (!line.add({ text: title, font, color: textSecondary })) return

  const gap = PAIR_GAP[mobile ? 'phone' : 'desktop']
  for (const item of readoutsOf(context, entry, index)) {
    // A value that is named like its panel gets no label, or the title would read "RSI 14  RSI 55.20".
    const label = item.key === 'volume' && isPlainVolume(context, entry) ? '' : withoutEcho(item.label, title)
    const fits = line.add(
      { text: label, font, color: textSecondary, gap },
      { text: item.displayValue, font, color: item.color, gap: label ? LABEL_GAP : 0, ticks: true },
    )
    if (!fits) break
  }
  line.draw(centerY)
}

function readoutsOf(context: PassContext, entry: SubIndicatorEntry, index: number): LegendValueItem[] {
  if (entry.type === VOLUME_PANEL_TYPE) return getVolumeReadoutValues(context, index)
  if (isScriptSubPanelKey(entry.type)) return scriptReadouts(context, entry.type, index)
  return indicatorReadoutItems(entry.result.values, index, entry.colors, { ...entry.config, type: entry.type }, context)
}

function scriptReadouts({ scriptPlotSubPanels }: PassContext, key: string, index: number): LegendValueItem[] {
  return scriptPlotSubPanels.flatMap(({ panelKey, plot: { id, title, values, color, colors, hidden } }) => {
    const value = values[index] ?? NaN
    if (panelKey !== key || hidden || !Number.isFinite(value)) return []
    return [{ key: id, label: title, value, displayValue: formatScriptValue(value), color: colors?.[index] ?? color }]
  })
}

function isPlainVolume({ renderers }: PassContext, { type }: SubIndicatorEntry): boolean {
  return type === VOLUME_PANEL_TYPE && !renderers.volumeRenderer.showsTurnover()
}

function withoutEcho(label: string, title: string): string {
  return title.split(/[ (（]/, 1)[0] === label ? '' : label
}

function panelTitleOf({ type, title }: Pick<SubPanel, 'type' | 'title'>): string {
  return type === VOLUME_PANEL_TYPE ? t('renderUi.agentNote.volumePane') : title || type
}
