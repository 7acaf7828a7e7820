export default {
  rangeSwitched: '백테스트 기간: {label}',
}
