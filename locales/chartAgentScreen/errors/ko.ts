/**
 * Korean reasons why a stock search gives no result; runFailed and the two warming texts invite
 * another try later.
 */
export default {
  invalidSpec: '종목 검색 조건을 읽지 못했습니다',
  runFailed: '검색을 마치지 못했습니다. 잠시 후 다시 시도하세요.',
  industryUnavailable: '지금은 업종 데이터를 사용할 수 없습니다',
  conceptUnavailable: '지금은 테마 데이터를 사용할 수 없습니다',
  auctionUnavailable: '해당일의 동시호가 결과가 아직 나오지 않았습니다',
  usDataWarming: '미국 주식 데이터를 준비 중입니다. 잠시 후 다시 시도하세요.',
  hkDataWarming: '홍콩 주식 데이터를 준비 중입니다. 잠시 후 다시 시도하세요.',
  replayUnavailable: '리플레이와 트레이닝 중에는 검색할 수 없습니다',
}
