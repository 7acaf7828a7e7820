/**
 * Japanese texts for editing a drawing's text; {shortcut} is followed by で.
 */
export default {
  aria: '描画のテキスト',
  hint: '{shortcut}で保存 · Escでキャンセル',
}
