export default {
  clicked: '{label}',
  markOnChart: '차트에 주요 가격대 표시',
  source: '답변',
  sourceTitle: '이 가격대를 제시한 답변으로 이동',
}
