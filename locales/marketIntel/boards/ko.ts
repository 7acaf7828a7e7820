export default {
  delayed: '지연',
  concept: '테마',
}
