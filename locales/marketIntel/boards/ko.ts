export default {
  delayed: '지연',
}
