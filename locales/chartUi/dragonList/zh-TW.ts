/**
 * Traditional Chinese Dragon-Tiger list texts; the date leads the title, and times 3 gives "3連板".
 */
export default {
  name: '龍虎榜',
  labelBoardTimes: '{times}連板',
  labelTrend: '連漲',
  labelDown: '下跌',
  labelDragon: '龍虎榜',
  tooltipTitle: '{date} 龍虎榜',
  tooltipChange: '漲跌幅 {change}% · 收盤 {close}',
  tooltipNet: '{side} {net} · 買進 {amount}',
  buy: '淨買進',
  sell: '淨賣出',
  tooltipTurnover: '週轉率 {rate}%',
  tooltipHint: '點按查看當天榜單',
}
