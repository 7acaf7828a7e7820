/**
 * Japanese Dragon-Tiger list texts; the percent sign is in the template, so {change} needs just
 * the number.
 */
export default {
  name: '龍虎榜',
  labelBoardTimes: '{times}連続高',
  labelTrend: '連騰',
  labelDown: '下落',
  labelDragon: '龍虎榜',
  tooltipTitle: '龍虎榜 {date}',
  tooltipChange: '騰落率 {change}% · 終値 {close}',
  tooltipNet: '{side} {net} · 買い {amount}',
  buy: '買い越し',
  sell: '売り越し',
  tooltipTurnover: '売買回転率 {rate}%',
  tooltipHint: '押すとその日の一覧を開く',
}
