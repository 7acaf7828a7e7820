/**
 * Korean market names and backtest adjustment notes; 주기 after {from} and {to} keeps the particles
 * right for any value.
 */
export default {
  marketAShare: '중국 A주',
  marketHk: '홍콩 주식',
  marketUsStock: '미국 주식',
  marketFutures: '선물',
  marketForex: '외환',
  marketCrypto: '가상자산',
  marketCommodity: '원자재',
  marketUnknown: '기타 시장',
  timeframeAdjusted: '{market}에서는 {from} 주기를 지원하지 않아 {to} 주기를 사용했습니다.',
  shortOnlyAdjustment: '숏 전용: 롱 신호로는 진입하지 않습니다.',
}
