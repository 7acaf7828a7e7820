/**
 * Korean texts for editing a drawing's text; {shortcut} stands before 저장.
 */
export default {
  aria: '드로잉 텍스트',
  hint: '{shortcut} 저장 · Esc 취소',
}
