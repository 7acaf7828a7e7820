export default {
  aria: 'Result of the question',
}
