export default {
  barHint: '질문을 말하세요. Esc로 취소합니다',
}
