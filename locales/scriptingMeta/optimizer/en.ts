export default {
  codeExample: 'length = input.int(14, "Length", minval=2)',
}
