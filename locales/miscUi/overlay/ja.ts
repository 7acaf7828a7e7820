export default {
  inputClear: 'クリア',
}
