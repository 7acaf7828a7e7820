export default {
  name: '龍虎榜',
  labelBoardTimes: '{times}連続高',
  labelTrend: '連騰',
  labelDown: '下落',
  labelDragon: '龍虎榜',
}
