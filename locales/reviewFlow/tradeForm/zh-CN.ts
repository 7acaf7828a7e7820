export default {
  kind: {
    opening: '期初持仓',
  },
  side: {
    increase: '增加份额',
    decrease: '减少份额',
  },
}
