/**
 * Simplified Chinese Dragon-Tiger list texts; the date leads the title, and times 3 gives "3连板".
 */
export default {
  name: '龙虎榜',
  labelBoardTimes: '{times}连板',
  labelTrend: '连涨',
  labelDown: '下跌',
  labelDragon: '龙虎榜',
  tooltipTitle: '{date} 龙虎榜',
  tooltipChange: '涨跌幅 {change}% · 收盘 {close}',
  tooltipNet: '{side} {net} · 买入 {amount}',
  buy: '净买入',
  sell: '净卖出',
  tooltipTurnover: '换手率 {rate}%',
  tooltipHint: '点按查看当天榜单',
}
