export default {
  inputClear: '清空',
}
