export default {
  barHint: '请说出问题，按 Esc 放弃',
}
