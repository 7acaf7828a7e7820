export default {
  busyWork: '스크립트 실행 중',
  started: "'{title}' 실행 중: {symbol} · {timeframe}",
  blank: '스크립트가 비어 있습니다',
  hasErrors: '오류가 있어 스크립트를 실행하지 않았습니다',
  noBars: '스크립트를 실행할 봉이 차트에 없습니다',
  stopped: '실행을 중지했습니다',
  stale: '스크립트, 차트 또는 설정이 바뀌어 실행을 취소했습니다',
  closed: '스크립트 스튜디오를 닫아 실행을 중지했습니다',
  indicatorDone: '봉 {count}개를 {ms}ms에 실행했습니다',
  backtestDone: '백테스트 완료 · 거래 {count}건 · 수익률 {returnPct}',
  notDrawn: '결과를 차트에 그리지 못했습니다',
  needsCandles: '스크립트에는 봉이 필요합니다. 5분봉이나 일봉 등을 선택하세요.',
}
