export default {
  name: 'Dragon-Tiger list',
  labelBoardTimes: '{times} limit-ups',
  labelTrend: 'Rise',
  labelDown: 'Drop',
  labelDragon: 'Listed',
}
