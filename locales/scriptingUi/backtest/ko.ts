/**
 * Gives the Korean caveats for backtest results and bar repairs. Particles after inserted numbers
 * are written in both forms, 을(를) and 이(가), because the right one depends on how the number is
 * read aloud. Counters such as 건 and 개 belong to the text, so {count} is a bare number.
 */
export default {
  onCloseAssumption: '주문은 신호가 나온 봉의 종가에 체결됩니다. 실제 거래에서는 이 가격을 얻기 어렵습니다.',
  unsupportedParams: '스크립트의 다음 인수는 적용되지 않습니다: {params}.',
  paramCurrency: 'currency(통화 환산 없음)',
  paramCloseEntriesRule: 'close_entries_rule(청산 순서)',
  exitWithoutTriggers: '손절·익절·추적 조건이 없는 청산 주문 {count}건을 무시했습니다.',
  marginCallBar: '{bar}번째 봉에서 증거금 부족으로 수량 {qty}을(를) 강제 청산했습니다.',
  riskHaltBar: '{bar}번째 봉에서 리스크 규칙으로 거래가 중단되었습니다.',
  pendingOrdersAtEnd: '종료 시점에 미체결 주문이 {count}건 남아 있습니다.',
  openPositionAtEnd: '종료 시점에 포지션 {qty}이(가) 남아 있으며 수익에는 포함되지 않습니다.',
  barNan: '봉 {index}에 가격이 없어 변동 없는 봉으로 대체했습니다.',
  barNegative: '봉 {index}의 가격이 0 이하여서 변동 없는 봉으로 대체했습니다.',
  barHighLowSwapped: '봉 {index}의 고가 {high}이(가) 저가 {low}보다 낮아 서로 바꿨습니다.',
  barsRepaired: '가격이 비정상인 봉 {count}개를 보정했습니다. 자세한 내용은 콘솔을 확인하세요.',
  degradedSevere: '봉 {total}개 중 {degraded}개({pct}%)에 실제 고가·저가가 없어 손절·익절 결과를 신뢰할 수 없습니다.',
  degradedMinor: '봉 {degraded}개({pct}%)에 실제 고가·저가가 없어 체결에 영향을 줄 수 있습니다.',
  lookahead:
    '이 스크립트는 미래 가격을 참조할 수 있습니다(request.security의 lookahead 켜짐). 실제 거래에서는 이 결과를 얻을 수 없습니다.',
}
