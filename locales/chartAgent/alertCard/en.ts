export default {
  divergenceJoiner: ' or ',
}
