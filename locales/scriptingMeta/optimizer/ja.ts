export default {
  codeExample: 'length = input.int(14, "期間", minval=2)',
}
