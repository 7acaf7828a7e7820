export default {
  caption: '여러 주기의 방향, 강도, 가격대',
}
