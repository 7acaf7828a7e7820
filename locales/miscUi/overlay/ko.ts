export default {
  inputClear: '지우기',
}
