/**
 * Japanese texts on timeframe agreement; {outlier} is the differing timeframe's direction.
 */
export default {
  all: 'すべての時間足が一致：{direction}',
  higher: '長い時間足は{direction}、最も短い足は{outlier}',
  lower: '短い時間足は{direction}、最も長い足は{outlier}',
  mixed: '時間足の方向がそろっていません',
  unknown: '時間足に共通の方向はありません',
}
