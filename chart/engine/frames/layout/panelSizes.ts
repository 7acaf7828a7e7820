/** All sizes in this file are in CSS px. Layout, painting and the divider drag share them. */
export const SUB_PANEL_GAP = 4
export const SUB_PANEL_TITLE_HEIGHT = 22
export const COLLAPSED_PANEL_HEIGHT = 22
/** This is enough for the title strip and a plot in which a line is still readable. */
export const SUB_PANEL_MIN_HEIGHT = 48

const MAIN_PANE_MIN_HEIGHT = { desktop: 120, phone: 100 }
const MAIN_PANE_MIN_RATIO = { desktop: 0.3, phone: 0.35 }

export function timeAxisHeight(mobile: boolean): number {
  return mobile ? 24 : 30
}

export function mainPaneMinHeight(chartHeight: number, mobile: boolean): number {
  const device = mobile ? 'phone' : 'desktop'
  return Math.max(MAIN_PANE_MIN_HEIGHT[device], chartHeight * MAIN_PANE_MIN_RATIO[device])
}

/** Returns the height of a panel that the user has not resized. */
export function defaultSubPanelHeight(chartHeight: number, mobile: boolean): number {
  return Math.min(chartHeight * defaultSubPanelRatio(mobile), defaultSubPanelMaxHeight(mobile))
}

function defaultSubPanelRatio(mobile: boolean): number {
  return mobile ? 0.16 : 0.18
}

function defaultSubPanelMaxHeight(mobile: boolean): number {
  return mobile ? 110 : 160
}
