/**
 * Words the layout and display settings in English. A switch such as invertAxis pairs its label
 * with a Desc key that tells the effect of turning it on, so a change in behavior touches both
 * texts. crosshairSync adds a Hint for its reach, since it acts on all charts and not just one.
 */
export default {
  "canvasControlsAria": "Layout and display",
  "chartSettingsLabel": "Display",
  "displaySettings": "Display settings",
  "openDisplaySettingsAria": "Display settings",
  "invertAxis": "Invert scale",
  "invertAxisDesc": "Higher prices lie lower",
  "gridLines": "Grid lines",
  "gridLinesDesc": "Faint lines behind the bars",
  "highLowMarks": "High and low",
  "highLowMarksDesc": "Marks the extremes in view",
  "dblClickIndicators": "Double-click hides indicators",
  "dblClickIndicatorsDesc": "Another double-click shows them again",
  "crosshairSync": "Link charts",
  "crosshairSyncDesc": "Shared crosshair and time",
  "crosshairSyncHint": "Across all charts",
  "fullscreenFailed": "The browser did not allow full screen"
}
