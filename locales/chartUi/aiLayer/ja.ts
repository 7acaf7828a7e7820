/**
 * Japanese texts for the Agent's marks; both titles carry {count}, and one adds the hidden state.
 */
export default {
  aria: 'エージェントのマーク',
  title: 'エージェントのマーク {count}',
  titleHidden: 'エージェントのマーク {count}（非表示）',
  hide: 'エージェントのマークを非表示',
  show: 'エージェントのマークを表示',
  clear: 'エージェントのマークを消去',
  clearConfirm: 'もう一度クリックで消去',
  clearHistory: 'エージェントのマークを消去',
}
