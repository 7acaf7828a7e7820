export default {
  aria: '드로잉 텍스트',
  hint: 'Ctrl+Enter 저장 · Esc 취소',
}
