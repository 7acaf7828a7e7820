export default {
  divergenceJoiner: '・',
}
