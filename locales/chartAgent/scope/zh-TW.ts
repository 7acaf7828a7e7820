export default {
  selectionInterval: 'Agent 暫不支援這個週期。',
  selectionMarket: 'Agent 暫不支援這個市場。',
}
