/**
 * Names indicator readings in Japanese; 弱気 marks top divergence, 強気 marks bottom.
 */
export default {
  histogram: 'ヒスト',
  topDivergence: '弱気ダイバージェンス',
  bottomDivergence: '強気ダイバージェンス',
  trendStrength: 'トレンド強度',
  probability: '確率',
}
