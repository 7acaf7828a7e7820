export default {
  kind: {
    opening: '期初持股',
  },
  side: {
    increase: '增加股數',
    decrease: '減少股數',
  },
}
