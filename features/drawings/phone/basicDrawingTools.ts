/** What most people draw. The sheet offers these before they have used or starred a tool. */
export const BASIC_DRAWING_TOOL_TYPES: readonly string[] = [
  'crosshair',
  'trendLine',
  'ray',
  'horizontalLine',
  'verticalLine',
  'parallelChannel',
  'fibRetracement',
  'brush',
  'arrow',
  'rectangle',
  'text',
]
