export default {
  codeExample: 'length = input.int(14, "週期", minval=2)',
}
