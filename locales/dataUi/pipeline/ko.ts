/**
 * Holds the Korean bar-loading texts; noEarlierData states a plain end of history, while
 * earlierNotFound asks the user to try again.
 */
export default {
  queueFull: '대기 중인 시세 요청이 너무 많습니다. 잠시 후 다시 시도하세요.',
  offlineNoCache: '오프라인 상태이며 이 기기에 이 종목의 봉 데이터가 없습니다. 연결한 뒤 다시 시도하세요.',
  klineWarmingRetry: '봉 데이터를 아직 준비하고 있습니다. 잠시 후 다시 시도하세요.',
  offlineNoEarlier: '오프라인 상태에서는 이전 봉을 불러올 수 없습니다',
  noEarlierData: '이전 봉이 없습니다',
  degradedRetryable: '지금은 이전 봉을 가져올 수 없습니다. 잠시 후 다시 시도하세요.',
  earlierNotFound: '이전 봉을 찾지 못했습니다. 잠시 후 다시 시도하세요.',
  backgroundUpdateFailed: '봉 데이터를 새로고침하지 못했습니다',
}
