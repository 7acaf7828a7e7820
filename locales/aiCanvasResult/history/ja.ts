/**
 * Japanese run history text; 終値 ties {day} to that day's close.
 */
export default {
  label: '以前の実行',
  option: '{day}終値 · {time}',
  latest: '最新',
  older: 'これは{day}の結果です',
  toLatest: '最新を見る',
  this: '表示中の実行',
}
