/**
 * English labels around an answer: its reasons, price levels, sources and risks. Levels can be
 * marked on the chart and the marks undone; `levelNotOnChart` covers a level the chart does not
 * have now.
 */
export default {
  basis: 'Why',
  keyLevels: 'Key levels',
  markDisclaimer: 'Marks are notes on the chart, not advice.',
  marked: 'Marked',
  undoMark: 'Undo the marks',
  markOnChart: 'Mark on chart',
  locateLevel: 'Show on the chart',
  levelNotOnChart: 'This level is not on the chart now',
  pivot: {
    current: 'Latest close',
  },
  level: {
    support: 'Support',
    resistance: 'Resistance',
    other: 'Other',
  },
  levelSource: {
    inference: 'inferred',
  },
  citation: 'Source {number}',
  sources: 'Sources',
  risks: 'Risks',
  expandMore: 'Show {count} more',
  collapse: 'Show fewer',
}
