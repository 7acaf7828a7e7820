/**
 * Traditional Chinese pointer labels, with the inserted name in corner brackets.
 */
export default {
  label: '指給我看',
  show: '指出「{name}」的位置',
}
