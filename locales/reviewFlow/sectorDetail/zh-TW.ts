export default {
  seat: {
    hotMoney: '游資',
    institution: '機構',
    northTop: '北向前十',
  },
}
