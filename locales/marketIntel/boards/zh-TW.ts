export default {
  delayed: '延遲',
}
