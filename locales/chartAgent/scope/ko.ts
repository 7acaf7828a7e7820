/**
 * Korean reasons why a range cannot be selected: interval or instrument.
 */
export default {
  selectionInterval: '이 주기에서는 구간을 선택할 수 없습니다. 이 종목이 지원하는 주기로 바꾸세요.',
  selectionMarket: '이 종목은 아직 구간을 선택할 수 없습니다. 바로 질문하세요.',
}
