export default {
  selectionInterval: '에이전트가 이 주기를 지원하지 않습니다.',
  selectionMarket: '에이전트가 이 시장을 지원하지 않습니다.',
}
