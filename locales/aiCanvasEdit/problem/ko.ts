/**
 * Korean hints for gaps to fill; {name} identifies the blank question.
 */
export default {
  promptBlank: '{name}: 알고 싶은 것을 먼저 적으세요',
  shotBlank: '먼저 종목을 고르세요',
  noPrompt: '질문을 추가해야 캔버스가 답할 수 있습니다',
}
