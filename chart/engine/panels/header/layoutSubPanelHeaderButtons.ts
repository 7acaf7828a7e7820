import { SUB_PANEL_TITLE_HEIGHT } from '#chart/engine/frames/layout/panelSizes.ts'
import type { ButtonSquare, SubPanel } from '#chart/engine/frames/layout/SubPanel.ts'
import type { Rect } from '#chart/engine/frames/Surface.ts'
import type { ViewportConfig } from '#chart/engine/viewport/ReadonlyViewport.ts'

/** All sizes in this file are in CSS px. */
const HEADER_BUTTON_SIZE = 18
const HEADER_BUTTON_RIGHT_INSET = 4
const HEADER_BUTTON_GAP = 2
const HEADER_LEGEND_GAP = 6

/** The hit area of a finger is larger than the visible button. */
const HEADER_BUTTON_PITCH_MOBILE = 36
const HEADER_HIT_WIDTH_MOBILE = 44
const HEADER_HIT_MARGIN_COLLAPSED_MOBILE = 6
const HEADER_HIT_ABOVE_MOBILE = 6
const HEADER_HIT_DEPTH_MOBILE = 38

type PanelPlace = Pick<SubPanel, 'top' | 'height' | 'collapsed'>

interface HeaderButtonLayout {
  centerY: number
  closeCenterX: number
  collapseCenterX: number
  closeBtn: ButtonSquare
  collapseBtn: ButtonSquare
  closeHit: Rect
  collapseHit: Rect
  /** The x by which the title and its values must end. */
  legendRightLimit: number
}

/** Returns the geometry of a panel's buttons. Drawing and hit testing both use it. */
export function layoutSubPanelHeaderButtons(
  panel: PanelPlace,
  { width, padding }: ViewportConfig,
  mobile: boolean,
): HeaderButtonLayout {
  const centerY = panel.top + stripHeight(panel) / 2
  const closeCenterX = width - padding.right - HEADER_BUTTON_RIGHT_INSET - HEADER_BUTTON_SIZE / 2
  const collapseCenterX = closeCenterX - (mobile ? HEADER_BUTTON_PITCH_MOBILE : HEADER_BUTTON_SIZE + HEADER_BUTTON_GAP)
  const closeBtn = squareAround(closeCenterX, centerY)
  const collapseBtn = squareAround(collapseCenterX, centerY)
  const between = (closeCenterX + collapseCenterX) / 2
  return {
    centerY,
    closeCenterX,
    collapseCenterX,
    closeBtn,
    collapseBtn,
    closeHit: mobile ? fingerZone(panel, between) : toRect(closeBtn),
    collapseHit: mobile ? fingerZone(panel, between - HEADER_HIT_WIDTH_MOBILE) : toRect(collapseBtn),
    legendRightLimit: collapseBtn.x - HEADER_LEGEND_GAP,
  }
}

/**
 * Returns the areas of a header that the pointer can hit. They belong to the layout, so that the page knows them also
 * when a worker paints.
 */
export function placeHeaderTargets(
  panel: PanelPlace,
  config: ViewportConfig,
  mobile: boolean,
): Pick<SubPanel, 'closeBtn' | 'collapseBtn' | 'dragHandle'> {
  const { closeBtn, collapseBtn } = layoutSubPanelHeaderButtons(panel, config, mobile)
  const { left, right } = config.padding
  const height = stripHeight(panel)
  const dragHandle = { x: left, y: panel.top, width: Math.max(0, config.width - left - right), height }
  return { closeBtn, collapseBtn, dragHandle }
}

/** Returns the height of the title strip. In a crowded chart a panel can be shorter than a full strip. */
function stripHeight({ height, collapsed }: PanelPlace): number {
  return collapsed ? height : Math.min(height, SUB_PANEL_TITLE_HEIGHT)
}

function squareAround(x: number, y: number): ButtonSquare {
  return { x: x - HEADER_BUTTON_SIZE / 2, y: y - HEADER_BUTTON_SIZE / 2, size: HEADER_BUTTON_SIZE }
}

function toRect({ x, y, size }: ButtonSquare): Rect {
  return { x, y, width: size, height: size }
}

function fingerZone({ top, height, collapsed }: PanelPlace, x: number): Rect {
  const y = top - (collapsed ? HEADER_HIT_MARGIN_COLLAPSED_MOBILE : HEADER_HIT_ABOVE_MOBILE)
  const depth = collapsed ? height + HEADER_HIT_MARGIN_COLLAPSED_MOBILE : Math.min(height, HEADER_HIT_DEPTH_MOBILE)
  return { x, y, width: HEADER_HIT_WIDTH_MOBILE, height: Math.max(0, top + depth - y) }
}
