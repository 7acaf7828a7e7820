/**
 * Korean labels for agent card events, with {label} shown as given.
 */
export default {
  backtestScript: '스크립트 백테스트',
  clicked: '{label}',
  markOnChart: '차트에 주요 가격대 표시',
  runScript: '스크립트 실행',
  source: '답변',
  sourceTitle: '그 답변으로 이동',
}
