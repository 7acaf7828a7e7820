/**
 * States the backtest's market assumptions in Korean, including next-bar fills and the limits it
 * does not simulate.
 */
export default {
  matchingSemantics: '시장가 주문은 기본적으로 다음 봉의 시가에 체결됩니다.',
  noMarketLimits: '백테스트는 T+1, 가격제한폭, 공매도 제한을 반영하지 않습니다.',
  tickSize: '호가 단위는 {tick}입니다.',
  noContractMultiplier: '계약 승수를 알 수 없어 손익을 포인트당 1로 계산합니다.',
  noMinuteData: '이 종목에는 분봉 데이터가 없습니다.',
}
