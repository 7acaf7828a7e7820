export default {
  title: '시간대별',
}
