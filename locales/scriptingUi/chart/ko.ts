export default {
  layer: '스크립트',
  anchorVwap: 'VWAP 기준점을 여기로 설정',
  errorAtLine: '{line}행: {message}',
  withHint: '{message}. {hint}',
}
