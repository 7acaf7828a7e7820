export default {
  kind: {
    opening: '기초 잔고',
  },
  side: {
    increase: '수량 증가',
    decrease: '수량 감소',
  },
}
