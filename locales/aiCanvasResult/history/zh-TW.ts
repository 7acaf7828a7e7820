/**
 * Traditional Chinese run history text; {day} is the closing day, {time} follows separately.
 */
export default {
  label: '前幾次',
  option: '{day} 收盤 · {time}',
  latest: '最新',
  older: '這是 {day} 的結果',
  toLatest: '看最新',
  this: '正在看的這次',
}
