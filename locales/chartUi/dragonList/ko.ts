export default {
  name: '용호방',
  labelBoardTimes: '{times}연속 상한',
  labelTrend: '연속 상승',
  labelDown: '하락',
  labelDragon: '용호방',
}
