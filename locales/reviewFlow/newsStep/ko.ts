export default {
  enterWatchItems: '관찰 종목 보기',
}
