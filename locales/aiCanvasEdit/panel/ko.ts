/**
 * Korean side panel text; filterLast warns that no later block answers.
 */
export default {
  locked: '캔버스가 실행 중입니다. 끝나면 바꿀 수 있습니다.',
  hint: '바꿀 블록을 고르세요',
  title: '{name} · {hint}',
  source: '종목을 가져올 곳',
  filterLast: '뒤에 답하는 블록이 없어 결과는 종목 목록뿐입니다.',
  composed: '여러 질문에 한 페이지에서 함께 답합니다.',
}
