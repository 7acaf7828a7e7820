/**
 * Words the chart layout menu and the pop-out window in English. The reasons a pop-out is refused
 * have texts of their own: replay, the window limit and a failed opening. {limit} keeps the
 * maximum out of the translation.
 */
export default {
  single: 'Single',
  canvasSplit: 'Chart layout',
  canvasSplitCurrent: 'Chart layout: {label}',
  popoutTooltip: 'Pop out chart',
  popoutTooltipDetail: 'Open the active chart in a window of its own',
  popoutInReplay: 'Not available during a replay or training',
  popoutLimit: 'Up to {limit} chart windows can be open. Close one first.',
  popoutFailed: 'The chart window could not be opened. Try again.',
}
