export default {
  aria: '繪圖文字',
  hint: 'Ctrl+Enter 儲存 · Esc 取消',
}
