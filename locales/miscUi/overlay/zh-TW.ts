export default {
  inputClear: '清除',
}
