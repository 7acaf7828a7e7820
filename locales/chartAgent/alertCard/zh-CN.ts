export default {
  divergenceJoiner: '、',
}
