export default {
  inputClear: 'Clear',
}
