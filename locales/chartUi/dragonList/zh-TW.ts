export default {
  name: '龍虎榜',
  labelBoardTimes: '{times}連板',
  labelTrend: '連漲',
  labelDown: '下跌',
  labelDragon: '龍虎榜',
}
