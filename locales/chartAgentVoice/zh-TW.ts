export default {
  barHint: '請說出問題，按 Esc 放棄',
}
