/**
 * Korean texts for settling an unclear instrument; double-quoted strings allow single quotes
 * around {query}.
 */
export default {
  aria: '종목 선택',
  ambiguous: "'{query}' 후보:",
  notFound: "'{query}' 종목을 찾지 못했습니다. 비슷한 종목:",
  notFoundEmpty: "'{query}' 종목을 찾지 못했습니다.",
  pickTitle: '이 종목으로 질문',
  question: '{name}({symbol}) 흐름은 어때요?',
}
