export default {
  selectionInterval: 'Agent 暂不支持这个周期。',
  selectionMarket: 'Agent 暂不支持这个市场。',
}
