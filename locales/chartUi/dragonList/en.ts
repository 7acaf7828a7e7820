/**
 * English Dragon-Tiger list labels and tooltip lines; buy and sell are phrased to fit the {side}
 * slot, as in "Net bought" before {net}.
 */
export default {
  name: 'Dragon-Tiger list',
  labelBoardTimes: '{times} limit-ups',
  labelTrend: 'Rise',
  labelDown: 'Drop',
  labelDragon: 'Dragon-Tiger',
  tooltipTitle: 'Dragon-Tiger list, {date}',
  tooltipChange: 'Change {change}% · Close {close}',
  tooltipNet: '{side} {net} · Bought {amount}',
  buy: 'Net bought',
  sell: 'Net sold',
  tooltipTurnover: 'Turnover rate {rate}%',
  tooltipHint: 'Press to open the list of that day',
}
