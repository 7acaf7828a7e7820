export default {
  divergenceJoiner: ' 또는 ',
}
