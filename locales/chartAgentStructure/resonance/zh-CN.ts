/**
 * Simplified Chinese texts on timeframe agreement; {outlier} is the differing direction.
 */
export default {
  all: '各周期一致：{direction}',
  higher: '较长周期{direction}，最短周期{outlier}',
  lower: '较短周期{direction}，最长周期{outlier}',
  mixed: '各周期方向不一',
  unknown: '各周期没有共同方向',
}
