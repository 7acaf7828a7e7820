export default {
  aria: '描画のテキスト',
  hint: 'Ctrl+Enterで保存 · Escでキャンセル',
}
