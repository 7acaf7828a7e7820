export default {
  name: '龙虎榜',
  labelBoardTimes: '{times}连板',
  labelTrend: '连涨',
  labelDown: '下跌',
  labelDragon: '龙虎榜',
}
