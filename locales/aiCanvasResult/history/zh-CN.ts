/**
 * Simplified Chinese run history text; {day} is the closing day, {time} follows separately.
 */
export default {
  label: '上几次',
  option: '{day} 收盘 · {time}',
  latest: '最新',
  older: '这是 {day} 的结果',
  toLatest: '看最新',
  this: '正在看的这次',
}
