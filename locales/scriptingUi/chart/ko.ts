export default {
  layer: '스크립트',
  anchorVwap: 'VWAP 기준점을 여기로 설정',
  errorAtLine: '{line}행: {message}',
  errorOnBar: '{message} ({bar}번째 봉)',
  withHint: '{message}. {hint}',
}
