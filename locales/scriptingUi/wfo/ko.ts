/**
 * Words the Korean verdict on out-of-sample window tests. Named slots allow Korean order, total
 * before part: 8 windows with 2 traded read "8개 구간 중 2개". Risk words are single nouns or
 * adjectives that can follow the colon before {risk}.
 */
export default {
  recSharpeDecayHigh: '검증 구간에서 샤프 지수가 크게 떨어져 과최적화가 의심됩니다.',
  recSharpeDecayMedium: '검증 구간에서 샤프 지수가 눈에 띄게 낮습니다.',
  recConsistencyLow: '성과가 구간마다 이어지지 않습니다.',
  recParamDrift: '최적 값이 구간마다 크게 달라집니다.',
  recEfficiencyLow: '효율이 낮습니다. 학습 구간의 봉당 수익이 검증 구간에 거의 남지 않거나 애초에 수익이 없었습니다.',
  recFewOosTrades:
    '검증 구간의 거래가 적어 판단하기 어렵습니다. 각 구간은 워밍업 없이 시작하므로 긴 지표가 봉 대부분을 소모했을 수 있습니다.',
  recStable: '검증 구간에서도 성과가 유지됐습니다. 미래를 보장하지는 않습니다.',
  riskHigh: '높음',
  riskMedium: '보통',
  riskLow: '낮음',
  summaryFewTrades: '{windows}개 구간 중 {traded}개만 검증 구간에서 거래가 있어 값을 평가하기에 부족합니다.',
  summary:
    '{windows}개 구간 중 {profitable}개가 검증 구간에서 수익을 냈고 총수익률은 {oosReturn}%입니다. 효율 {efficiency}, 평균 샤프 감소율 {sharpeDecay}%, 일관성 {consistency}, 안정성 {stability}. 과최적화 위험: {risk}. {first}',
}
