export default {
  delayed: 'Delayed',
  concept: 'Concepts',
}
