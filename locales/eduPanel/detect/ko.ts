/**
 * Korean messages for a pattern search that cannot run or failed.
 */
export default {
  noDetector: '이 강의에는 찾을 패턴이 없습니다',
  unsupportedTimeframe: '{timeframe} 주기에는 캔들이 없습니다. 다른 주기를 고르세요.',
  noCandles: '차트에 아직 봉이 없습니다',
  failed: '찾지 못했습니다. 다시 시도하세요.',
}
