/**
 * Korean Dragon-Tiger list texts; times 3 gives "3연속 상한", and {rate} already has its percent sign.
 */
export default {
  name: '용호방',
  labelBoardTimes: '{times}연속 상한',
  labelTrend: '연속 상승',
  labelDown: '하락',
  labelDragon: '용호방',
  tooltipTitle: '용호방 {date}',
  tooltipChange: '등락률 {change}% · 종가 {close}',
  tooltipNet: '{side} {net} · 매수 {amount}',
  buy: '순매수',
  sell: '순매도',
  tooltipTurnover: '회전율 {rate}%',
  tooltipHint: '누르면 그날 목록 열기',
}
