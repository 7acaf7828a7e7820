export default {
  delayed: '延迟',
  concept: '概念',
}
