export default {
  delayed: 'Delayed',
}
