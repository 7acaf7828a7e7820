export default {
  delayed: '延迟',
}
