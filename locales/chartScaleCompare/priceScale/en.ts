/**
 * English price scale texts; each Tooltip joins its Title and Desc meaning, so reword the three
 * together to keep them consistent.
 */
export default {
  groupAria: 'Price scale',
  log: 'Log',
  logTitle: 'Log scale',
  logTooltip: 'Log scale: equal percent moves have equal height',
  percent: '%',
  percentTitle: 'Percent scale',
  percentTooltip: 'Percent scale: change since the first visible bar',
  logDesc: 'Equal percent moves have equal height',
  percentDesc: 'Change since the first visible bar',
}
