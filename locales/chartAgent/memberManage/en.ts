/**
 * English texts for bulk drawing changes and for settings changes. Smaller texts fit into larger
 * ones: priceRedUp, priceGreenUp or priceCustom reads as the {colors} of priceColors, giving
 * "Price colors: red for rising". Type variants need {type} as well as {count}.
 */
export default {
  undoUnavailable: 'This change cannot be undone from here',
  drawing: {
    bulk: {
      removeType: 'Delete all drawings of the kind {type}: {count}',
      removeAll: 'Delete all of your drawings here: {count}',
      updateType: 'Change all drawings of the kind {type} ({count}): {changes}',
      updateAll: 'Change all of your drawings here ({count}): {changes}',
      note: "The chart's own undo brings them back.",
      outcome: '{count} changed',
    },
  },
  kind: {
    settings: 'Settings',
  },
  settings: {
    aria: 'Change settings',
    apply: 'Change',
    undoTitle: 'Bring the former settings back',
    theme: 'Theme: {theme}',
    priceColors: 'Price colors: {colors}',
    priceRedUp: 'red for rising',
    priceGreenUp: 'green for rising',
    priceCustom: '{up} rising, {down} falling',
    chartType: 'Chart type: {type}',
  },
}
