/**
 * Japanese notices that training blocks the Agent and replay blocks one-click analysis.
 */
export default {
  trainingPaused: 'トレーニング中はエージェントを利用できません。',
  oneClickUnavailable: 'リプレイ中はワンクリック分析を利用できません。',
}
