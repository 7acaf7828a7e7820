/**
 * Explains in Korean why market data is absent, separating timeframe limits from instruments that
 * no provider covers.
 */
export default {
  noTimeframeData: '이 종목에는 {timeframe} 데이터가 없습니다. 다른 주기를 선택하세요.',
  primaryCovered: '지원되는 시장이지만 이 종목의 데이터는 아직 없습니다',
  timeframeUnsupported: '이 종목은 해당 주기를 지원하지 않습니다. 다른 주기를 선택하세요.',
  noData: '시세 데이터가 없습니다',
  primaryOpened: '이용 가능한 시장이지만 종목을 찾지 못했습니다. 코드를 확인하세요.',
  unsupportedLink: '이 종목을 제공하는 데이터 제공처가 없습니다',
}
