export default {
  delayed: '延遲',
  concept: '概念',
}
