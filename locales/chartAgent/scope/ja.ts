export default {
  selectionInterval: 'エージェントはこの時間足に対応していません。',
  selectionMarket: 'エージェントはこの市場に対応していません。',
}
