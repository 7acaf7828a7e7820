/**
 * Korean block picker text; 번 after {a} and {b} expects block numbers.
 */
export default {
  lead: '{where}에 블록 추가',
  between: '{a}번과 {b}번 사이',
  end: '맨 끝',
  promptFull: '질문은 최대 {n}개',
}
