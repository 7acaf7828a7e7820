export default {
  separator: ', ',
}
