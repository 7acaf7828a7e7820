export default {
  codeExample: 'length = input.int(14, "기간", minval=2)',
}
