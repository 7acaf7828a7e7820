/**
 * Korean form text for a question block; it either writes a result section or narrows the stocks.
 */
export default {
  defaultName: '질문',
  name: '질문 이름',
  text: '무엇을 알고 싶으신가요?',
  placeholder: '이 종목들의 공통점은?',
  official: '공식 문구 · 언어 모델 없이도 답합니다',
  starters: '시작 예시',
  mode: '답의 쓰임',
  answer: '답변 작성',
  answerHint: '결과의 한 부분으로 작성합니다',
  filter: '종목 필터',
  filterHint: '맞는 종목만 다음으로 넘깁니다',
}
