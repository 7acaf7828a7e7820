export default {
  seat: {
    hotMoney: '游資 {name}',
    institution: '機構',
    northTop: '北向前十',
  },
}
