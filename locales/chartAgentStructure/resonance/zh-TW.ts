/**
 * Traditional Chinese texts on timeframe agreement; {outlier} is the differing direction.
 */
export default {
  all: '各週期一致：{direction}',
  higher: '較長週期{direction}，最短週期{outlier}',
  lower: '較短週期{direction}，最長週期{outlier}',
  mixed: '各週期方向不一',
  unknown: '各週期沒有共同方向',
}
