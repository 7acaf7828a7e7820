export default {
  codeExample: 'length = input.int(14, "周期", minval=2)',
}
