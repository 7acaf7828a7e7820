/**
 * Korean texts for the question input and bar selection; `reviewContext` warns that the chart may
 * differ from the one asked about.
 */
export default {
  unavailable: '에이전트에 연결할 수 없습니다',
  notOpen: '지금은 에이전트가 질문을 받지 않습니다',
  connecting: '에이전트에 연결하는 중…',
  reviewContext: '질문한 이후 차트가 바뀌었을 수 있습니다. 다시 질문하기 전에 확인하세요.',
  selecting: '질문할 봉을 드래그하여 선택하세요',
  question: '질문',
  placeholder: '차트에 대해 질문',
  selectBars: '봉 선택',
  cancelSelect: '선택 취소',
  clearBars: '이 봉 제외',
  send: '보내기',
  stop: '답변 중지',
}
