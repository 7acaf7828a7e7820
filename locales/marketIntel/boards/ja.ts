export default {
  delayed: '遅延',
}
